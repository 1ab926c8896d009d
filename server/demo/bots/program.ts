/** The interface of the server's bots. They can access only what is passed to them here. */
import type {
  BotCallbackAnswer,
  BotInfo,
  InlineResult,
  MiniAppLaunchScreen,
} from '../../../src/model/types/bots';

export interface BotProgram {
  info?: Omit<BotInfo, 'messengerUserId' | 'name' | 'username' | 'description' | 'userCount'>;
  /** Mini app pages by the names used in buttons; "main" and "menu" open without a message. */
  apps?: Record<string, MiniAppPage>;
  /** Handles a message to the bot: in its own chat, or elsewhere by mention, command or reply. */
  onMessage?(text: string, replies: BotReplies): void | Promise<void>;
  /** Handles a tap on a button with this data. */
  onButtonTap?(data: string): BotCallbackAnswer;
  /** Returns the inline results for "@bot query" in any chat. */
  getInlineResults?(query: string): InlineResult[];
  /** Handles data sent by its mini app when opened from the reply keyboard. */
  onAppData?(data: string, replies: BotReplies): void;
  /** Returns a reply on behalf of a user who has chosen the bot as assistant. */
  replyForUser?(text: string): string;
}

interface MiniAppPage {
  /** On the origin of the API, or on the one for third-party pages. */
  origin: 'api' | 'third-party';
  mode: 'compact' | 'expanded' | 'fullscreen';
  launchScreen?: MiniAppLaunchScreen;
  offlineCache?: boolean;
}

/** Sends messages to one chat, in the thread in which the bot was addressed. */
export interface BotReplies {
  send(text: string, buttons?: Buttons): void;
  /** Shows the text to everyone as it grows, then sends it. */
  stream(text: string): Promise<void>;
}

/** The buttons as stored in messages. */
export interface Buttons {
  /** Inline buttons below the message. */
  ik?: InlineButton[][];
  /** Reply keyboard: `r` resized, `o` one-time, `p` placeholder of the text field. */
  rk?: { k: (string | ReplyButton)[][]; r?: true; o?: true; p?: string };
  /** Removes the reply keyboard. */
  rm?: true;
}

/** `t` is the label; the other fields define the action. */
type InlineButton = { t: string } & (
  | { f: 1; x: string; m?: 1 } // shares the text x to the feed, with m including the message's media
  | { c: 1; x: string } // shares the text x to a chat
  | { w: string } // opens a mini app page
  | { u: string } // opens a URL
  | { d: string } // sends this data to the bot
);
type ReplyButton = { t: string } & (
  | { w: string } // opens a mini app page
  | { rc: 1 } // sends the user's own contact card
  | { pc: 1 } // sends the card of a contact the user picks
);

const TAG = ' BOT1 ';

export function withButtons(text: string, buttons?: Buttons) {
  return buttons ? TAG + JSON.stringify({ t: text, ...buttons }) : text;
}

/** Returns the buttons in reading order, the order used to address them. */
export function readButtons(content: string | null) {
  const { ik = [], rk }: Buttons = content?.startsWith(TAG) ? JSON.parse(content.slice(TAG.length)) : {};
  return { inline: ik.flat(), reply: rk?.k.flat() ?? [] };
}
