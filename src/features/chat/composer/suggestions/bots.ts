import { standsInFor } from '@/core/not-built';
import type { ChatView } from '../../contract';
import type { ComposerDocument } from '../composer-document';

/** What the composer's suggestions ask of the bots' side. */
standsInFor('bots');

export interface InlineBot {
  botUserId: string;
  username: string;
  /** What may be typed behind its name. */
  placeholder: string;
}

export interface InlineResult {
  id: string;
  title: string;
  description?: string;
  thumbnailUrl?: string;
  /** What is sent. */
  text: string;
}

export interface InlineBotState {
  bot: InlineBot | null;
  query: string;
  queryId: string;
  results: InlineResult[];
  loading: boolean;
}

export interface BotCommand {
  /** Without the slash. */
  command: string;
  description: string;
  /** Names the bot, too, where there are several. */
  send: string;
  botUsername: string | null;
}

const NO_BOT: InlineBotState = { bot: null, query: '', queryId: '', results: [], loading: false };
const NO_COMMANDS: BotCommand[] = [];

/** The bot whose name the message begins with, and its answers to the rest. */
export const useInlineBot = (_message: ComposerDocument): InlineBotState => NO_BOT;

/** Of all bots in the chat. */
export const useBotCommands = (): BotCommand[] => NO_COMMANDS;

export function handleSendInline(_view: ChatView, _state: InlineBotState, _result: InlineResult) {}

export function sendBotText(_view: ChatView, _text: string) {}
