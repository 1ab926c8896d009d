import { toSingleLine, truncateText } from '../graphemes';

/*
 * Reads values from untrusted content. A value of the wrong type counts as absent, so no later code
 * encounters it.
 */

export type JsonObject = Record<string, unknown>;

export function asObject(value: unknown): JsonObject | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : null;
}

/** Far more than users send. A longer list is an attempt to block rendering. */
const MAX_ENTRIES = 100;

export function asList(value: unknown, maxLength = MAX_ENTRIES): unknown[] {
  return Array.isArray(value) ? value.slice(0, maxLength) : [];
}

export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Far more than a few displayed lines need. Browsers take seconds to truncate an endless text. */
export const MAX_LABEL_LENGTH = 1000;

/** Characters that reverse the writing direction: "report[U+202E]fdp.exe" would read as a PDF. */
const BIDI_CONTROLS = /[\u202A-\u202E\u2066-\u2069]/g;

export const stripBidiControls = (text: string): string => text.replace(BIDI_CONTROLS, '');

/** For everything displayed except the text of a message: questions, names, titles, buttons. */
export function asLabel(value: unknown): string | undefined {
  const text = asText(value);
  return text && stripBidiControls(truncateText(text, MAX_LABEL_LENGTH));
}

/** For names of users, chats, spaces and topics. */
export function asName(value: unknown): string | undefined {
  const label = asLabel(value);
  return label && toSingleLine(label);
}

/** Returns the trimmed text; blank counts as absent. */
export function asNonEmptyText(value: unknown): string | undefined {
  return asText(value)?.trim() || undefined;
}

/** Also accepts numeric strings. */
export function asNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** Returns the JSON object after a tag, or null if the text has another form. */
export function parseTagged(text: string | null | undefined, tag: string): JsonObject | null {
  if (!text?.startsWith(tag)) return null;
  try {
    return asObject(JSON.parse(text.slice(tag.length)));
  } catch {
    return null;
  }
}

/** Returns the text unchanged, or null if it is blank. */
export function asCaption(text: string): string | null {
  return text.trim() ? text : null;
}

/** Anything smaller counts as 0: a box computed from it would be infinite. */
const MIN_SIDE = 1e-6;

/** Returns the size of an image, or null unless both sides are positive. */
export function asSize(width: unknown, height: unknown): { width: number; height: number } | null {
  const size = { width: asNumber(width) ?? 0, height: asNumber(height) ?? 0 };
  return Math.min(size.width, size.height) >= MIN_SIDE ? size : null;
}

/** Removes fields without a value, because parsed records are written into messages again. */
export function omitUndefined<Value extends object>(value: Value): Value {
  return Object.fromEntries(Object.entries(value).filter(([, field]) => field !== undefined)) as Value;
}
