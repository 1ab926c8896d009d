import type { TaggedKind } from './kind';
import { asCaption, asLabel, asList, asNonEmptyText, asObject, asText, parseTagged } from './values';

/** A button below a bot's message. */
export type InlineButton =
  | { kind: 'feed_share'; text: string; shareText: string; includeMedia: boolean }
  | { kind: 'chat_share'; text: string; shareText: string }
  | { kind: 'web_app'; text: string; webApp: string }
  | { kind: 'url'; text: string; url: string }
  | { kind: 'callback'; text: string; data: string };

/** A button of the reply keyboard that a bot shows instead of the regular one. */
export interface ReplyButton {
  text: string;
  webApp: string | null;
  /** Requests the user's own contact card, or one they choose. */
  requestContact?: 'own' | 'shared' | null;
}

export interface ReplyKeyboard {
  rows: ReplyButton[][];
  resize: boolean;
  /** Hides the keyboard after one use. */
  oneTime: boolean;
  placeholder: string | null;
}

export interface BotMarkup {
  inline: InlineButton[][] | null;
  reply: ReplyKeyboard | null;
  /** Removes a reply keyboard shown earlier. */
  removeReply: boolean;
}

const TAG = ' BOT1 ';
const MAX_BUTTONS_PER_ROW = 20;

/** Text with buttons, created only by bots and the server. */
export const botMarkupKind: TaggedKind<BotMarkup> = {
  tag: TAG,
  parse(text) {
    const payload = parseBotPayload(text);
    return payload && { caption: asCaption(payload.text), value: payload.markup };
  },
  encode: () => null,
  textKey: 't',
  can: { edit: true, quote: true, forward: true, copy: true },
};

export function parseBotPayload(text: string | null | undefined): { text: string; markup: BotMarkup } | null {
  const payload = parseTagged(text, TAG);
  if (!payload) return null;
  const inline = parseRows(payload.ik, parseInlineButton);
  return {
    text: asText(payload.t) ?? '',
    markup: {
      inline: inline.length > 0 ? inline : null,
      reply: parseReplyKeyboard(payload.rk),
      removeReply: payload.rm === true,
    },
  };
}

function parseRows<Button>(value: unknown, parse: (button: unknown) => Button | null): Button[][] {
  return asList(value)
    .map((row) => asList(row, MAX_BUTTONS_PER_ROW).flatMap((button) => parse(button) ?? []))
    .filter((row) => row.length > 0);
}

function parseInlineButton(value: unknown): InlineButton | null {
  const button = asObject(value);
  const text = asLabel(button?.t);
  if (!button || text === undefined) return null;
  const shareText = asNonEmptyText(button.x) ? asText(button.x) : undefined;
  if (button.f && shareText !== undefined) {
    return { kind: 'feed_share', text, shareText, includeMedia: button.m === 1 };
  }
  if (button.c && shareText !== undefined) return { kind: 'chat_share', text, shareText };
  if (typeof button.w === 'string') return { kind: 'web_app', text, webApp: button.w };
  if (typeof button.u === 'string') return { kind: 'url', text, url: button.u };
  if (typeof button.d === 'string') return { kind: 'callback', text, data: button.d };
  return null;
}

function parseReplyKeyboard(value: unknown): ReplyKeyboard | null {
  const keyboard = asObject(value);
  const rows = parseRows(keyboard?.k, parseReplyButton);
  if (!keyboard || rows.length === 0) return null;
  return {
    rows,
    resize: keyboard.r === true,
    oneTime: keyboard.o === true,
    placeholder: asLabel(keyboard.p) ?? null,
  };
}

function parseReplyButton(value: unknown): ReplyButton | null {
  if (typeof value === 'string') return { text: asLabel(value)!, webApp: null };
  const button = asObject(value);
  const text = asLabel(button?.t);
  if (!button || text === undefined) return null;
  let requestContact: ReplyButton['requestContact'] = null;
  if (button.rc === 1) requestContact = 'own';
  else if (button.pc === 1) requestContact = 'shared';
  return { text, webApp: asText(button.w) ?? null, requestContact };
}

/** Returns a button's position in reading order, which tells the bot which one was tapped. */
export function flatButtonIndex(rows: unknown[][], rowIndex: number, columnIndex: number): number {
  return rows.slice(0, rowIndex).flat().length + columnIndex;
}
