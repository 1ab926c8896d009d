import { useEffect } from 'react';
import type { BotInfo } from '@/model/types/bots';
import type { ConversationDetail } from '@/model/types/chats';
import { botCardKey, useBotStore } from '@/store/bot-store';
import { useChatState, useChatView } from '../chat-view';
import { listOfferedCommands, type OfferedCommand } from './bot-commands';

/** Returns the bot of a direct chat. */
export const botOf = (detail: ConversationDetail | null) =>
  (detail?.type === 'direct' && detail.participant?.isBot && detail.participant) || null;

/** A bot may offer something different in each direct chat, but offers the same in all groups. */
const getCardKey = (botUserId: string, detail: ConversationDetail | null) =>
  botCardKey(botUserId, botOf(detail) ? detail?.id : undefined);

/** Loads the bots of the chat, once for all components that show them. */
export function useLoadBots() {
  const { chatId } = useChatView();
  const botId = useChatState(({ detail }) => botOf(detail)?.id);
  const memberIds = useChatState(({ detail, people }) => (detail?.type === 'group' ? people.botIds : null));
  useEffect(() => {
    // Refreshes the bot's threads and buttons each time the chat opens.
    if (botId) void useBotStore.getState().load(botId, chatId, /* force */ true);
  }, [botId, chatId]);
  useEffect(() => {
    for (const id of memberIds ?? []) void useBotStore.getState().load(id);
  }, [memberIds]);
}

/** Returns the bot the user is writing to; null in other chats, and until it has loaded. */
export function useBotOfChat(): BotInfo | null {
  const key = useChatState(({ detail }) => {
    const bot = botOf(detail);
    return bot && getCardKey(bot.id, detail);
  });
  return useBotStore(({ byKey }) => (key && byKey[key]?.info) || null);
}

const NO_COMMANDS: OfferedCommand[] = [];

/** Returns the commands of all bots in the chat. */
export function useBotCommands(): OfferedCommand[] {
  const botIds = useChatState(({ people }) => people.botIds);
  const detail = useChatState((state) => state.detail);
  const cards = useBotStore(({ byKey }) => (botIds.size > 0 ? byKey : null));
  if (!cards || !detail) return NO_COMMANDS;
  const bots = [...botIds].flatMap((id) => cards[getCardKey(id, detail)]?.info ?? []);
  return listOfferedCommands(bots, detail);
}

/** Returns whether the chat has bots. Only then can commands in messages be tapped. */
export const useHasBots = () => useChatState(({ people }) => people.botIds.size > 0);
