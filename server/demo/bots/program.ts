/** What the server's bots are made of. They see and do only what they are handed here. */
import type {
  BotCallbackAnswer,
  BotInfo,
  InlineResult,
  MiniAppLaunchScreen,
} from '../../../src/model/types/bots';

export interface BotProgram {
  info?: Omit<BotInfo, 'messengerUserId' | 'name' | 'username' | 'description' | 'userCount'>;
  /** The bot's mini app by the names that its buttons give; "main" and "menu" open without a message. */
  apps?: Record<string, MiniAppPage>;
  /** It was written to: in its own chat, or elsewhere by its name, a command or an answer. */
  hear?(text: string, voice: BotVoice): void | Promise<void>;
  /** A button with these data was pressed. */
  press?(data: string): BotCallbackAnswer;
  /** What stands in for "@bot query" in any chat. */
  suggest?(query: string): InlineResult[];
  /** Its mini app, opened from the keyboard, has sent this. */
  receive?(data: string, voice: BotVoice): void;
  /** What it answers in the name of somebody whose assistant it is. */
  standIn?(text: string): string;
}

interface MiniAppPage {
  /** Beside the API, or at an address where strangers' pages are. */
  place: 'api' | 'elsewhere';
  mode: 'compact' | 'expanded' | 'fullscreen';
  launchScreen?: MiniAppLaunchScreen;
  offlineCache?: boolean;
}

/** Speaks in one chat, in the thread in which the bot was spoken to. */
export interface BotVoice {
  say(text: string, buttons?: Buttons): void;
  /** Lets everybody watch the text grow, then says it. */
  write(text: string): Promise<void>;
}

/** As messages carry them. */
export interface Buttons {
  /** Below the message. */
  ik?: InlineButton[][];
  /** In place of the keyboard: resized, for one use, with a hint for those who type. */
  rk?: { k: (string | ReplyButton)[][]; r?: true; o?: true; p?: string };
  /** Takes that one away. */
  rm?: true;
}

/** `t` is the label; the rest says what a press does. */
type InlineButton = { t: string } & (
  | { f: 1; x: string; m?: 1 }
  | { c: 1; x: string }
  | { w: string }
  | { u: string }
  | { d: string }
);
type ReplyButton = { t: string } & ({ w: string } | { rc: 1 } | { pc: 1 });

const TAG = ' BOT1 ';

export function withButtons(text: string, buttons?: Buttons) {
  return buttons ? TAG + JSON.stringify({ t: text, ...buttons }) : text;
}

/** In reading order, as presses count them. */
export function readButtons(content: string | null) {
  const { ik = [], rk }: Buttons = content?.startsWith(TAG) ? JSON.parse(content.slice(TAG.length)) : {};
  return { inline: ik.flat(), reply: rk?.k.flat() ?? [] };
}
