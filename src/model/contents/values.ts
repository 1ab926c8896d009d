import { beginningOf, onOneLine } from '../letters';

/*
 * Reads values out of contents that somebody else wrote: a value of the wrong type counts as
 * absent, so that no later reader meets it.
 */

export type JsonObject = Record<string, unknown>;

export function asObject(value: unknown): JsonObject | null {
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as JsonObject) : null;
}

/** Far above what people send: a longer list is made to hold up whoever draws it. */
const MOST_ENTRIES = 100;

export function asList(value: unknown, most = MOST_ENTRIES): unknown[] {
  return Array.isArray(value) ? value.slice(0, most) : [];
}

export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** Far above what people write where a few lines are shown: browsers take seconds to cut an endless text to them. */
export const LONGEST_LABEL = 1000;

/** They turn the direction of writing: "report[U+202E]fdp.exe" would read as a PDF. */
const DIRECTION_SIGNS = /[\u202A-\u202E\u2066-\u2069]/g;

export const withoutDirectionSigns = (text: string): string => text.replace(DIRECTION_SIGNS, '');

/** All that is drawn, but for what somebody has written as his message: a question, a name, a title, a button. */
export function asLabel(value: unknown): string | undefined {
  const text = asText(value);
  return text && withoutDirectionSigns(beginningOf(text, LONGEST_LABEL));
}

/** Of a person, a chat, a space, a topic. */
export function asName(value: unknown): string | undefined {
  const label = asLabel(value);
  return label && onOneLine(label);
}

/** Trimmed; blank counts as absent. */
export function asFilledText(value: unknown): string | undefined {
  return asText(value)?.trim() || undefined;
}

/** Also out of a numeric text. */
export function asNumber(value: unknown): number | undefined {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) ? number : undefined;
}

/** The JSON object behind a tag; null when the text has another form. */
export function parseTagged(text: string | null | undefined, tag: string): JsonObject | null {
  if (!text?.startsWith(tag)) return null;
  try {
    return asObject(JSON.parse(text.slice(tag.length)));
  } catch {
    return null;
  }
}

/** Untouched; null when there is nothing to read in it. */
export function asCaption(text: string): string | null {
  return text.trim() ? text : null;
}

/** What is nearer to 0 counts as 0: a box reckoned from it would have no end. */
const LEAST_SIDE = 1e-6;

/** The size of a picture, which has no side of 0. */
export function asSize(width: unknown, height: unknown): { width: number; height: number } | null {
  const size = { width: asNumber(width) ?? 0, height: asNumber(height) ?? 0 };
  return Math.min(size.width, size.height) >= LEAST_SIDE ? size : null;
}

/** Absent fields stay away altogether: parsed records are written into messages again. */
export function withoutAbsent<Value extends object>(value: Value): Value {
  return Object.fromEntries(Object.entries(value).filter(([, field]) => field !== undefined)) as Value;
}
