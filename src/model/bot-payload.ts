import { asFilledText, asList, asObject, asText, parseTagged } from './content-values';
import type { BotMarkup, InlineButton, ReplyButton, ReplyKeyboard } from './types/contents';

/** Written by bots and the server only. */
const BOT_TAG = ' BOT1 ';

export function parseBotPayload(text: string | null | undefined): { text: string; markup: BotMarkup } | null {
  const payload = parseTagged(text, BOT_TAG);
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
    .map((row) => asList(row).flatMap((button) => parse(button) ?? []))
    .filter((row) => row.length > 0);
}

function parseInlineButton(value: unknown): InlineButton | null {
  const button = asObject(value);
  const text = asText(button?.t);
  if (!button || text === undefined) return null;
  const shareText = asFilledText(button.x) ? asText(button.x) : undefined;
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
    placeholder: asText(keyboard.p) ?? null,
  };
}

function parseReplyButton(value: unknown): ReplyButton | null {
  if (typeof value === 'string') return { text: value, webApp: null };
  const button = asObject(value);
  const text = asText(button?.t);
  if (!button || text === undefined) return null;
  const requestContact = button.rc === 1 ? 'own' : button.pc === 1 ? 'shared' : null;
  return { text, webApp: asText(button.w) ?? null, requestContact };
}

/** A button's position in reading order: bots learn which one was pressed by it. */
export function flatButtonIndex(rows: unknown[][], rowIndex: number, columnIndex: number): number {
  return rows.slice(0, rowIndex).reduce((count, row) => count + row.length, columnIndex);
}
