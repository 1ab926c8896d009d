/**
 * Reads fields of request bodies and query parameters. A wrong or missing value is answered with a 400 that
 * names the field.
 *
 *   const title = text(body, 'title', { max: 200 });
 *   const avatar = optionalText(body, 'avatar');      // undefined when absent, null when null
 *   const limit = integer(query, 'limit', { min: 1, max: 100, defaultValue: 40 });
 */
import { hasVisibleCharacters, toSingleLine } from '../../src/model/graphemes.ts';
import { isDrawable, MAX_AVATAR_PIXELS } from '../../src/model/image-info.ts';
import { fail } from './errors.ts';

export type Fields = Record<string, unknown>;
type TextRule = { min?: number; max?: number; pattern?: RegExp };

export const UUID_PATTERN = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;
export const KEY_ID_PATTERN = /^[0-9a-f]{32}$/;

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function text(
  fields: Fields,
  name: string,
  { min = 1, max = 100_000, pattern }: TextRule = {},
): string {
  const value = fields[name];
  if (
    typeof value !== 'string' ||
    value.length < min ||
    value.length > max ||
    (pattern && !pattern.test(value))
  ) {
    throw fail(400, `bad or missing field: ${name}`);
  }
  return value;
}

/** Returns undefined when the field is absent, null when it is null. */
export function optionalText(fields: Fields, name: string, rule: TextRule = {}): string | null | undefined {
  const value = fields[name];
  if (value === undefined || value === null) return value;
  return text(fields, name, { min: 0, ...rule });
}

/** Reads the name of a person or thing: on one line, and null if it has no visible characters. */
export function optionalName(fields: Fields, name: string, max = 100): string | null {
  const value = toSingleLine(optionalText(fields, name, { max }) ?? '').trim();
  return hasVisibleCharacters(value) ? value : null;
}

export function nameText(fields: Fields, name: string, max = 100): string {
  const value = optionalName(fields, name, max);
  if (value === null) throw fail(400, `bad or missing field: ${name}`);
  return value;
}

const TIME_PATTERN = /^$|^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}(Z|[+-]\d\d:\d\d)$/;

/** Returns the time in UTC, the form in which times are compared. */
export function optionalTime(fields: Fields, name: string) {
  const value = optionalText(fields, name, { pattern: TIME_PATTERN });
  if (!value) return undefined;
  const time = Date.parse(value);
  if (Number.isNaN(time)) throw fail(400, `bad or missing field: ${name}`);
  return new Date(time).toISOString();
}

const IMAGE_PATTERN = /^$|^data:image\/[a-z+.-]+;base64,[A-Za-z0-9+/]+=*$/;
/** In characters. Every list of users and chats contains the small ones. */
const MAX_IMAGE_LENGTH = { small: 150_000, full: 15_000_000 };

/**
 * Reads the image of a user, group or space. Only data URLs are accepted: a remote URL would reveal to its
 * owner who views it. Rejects small files that would decode to more pixels than a device can display.
 */
export function optionalImage(fields: Fields, name: string, size: keyof typeof MAX_IMAGE_LENGTH) {
  const image = optionalText(fields, name, { max: MAX_IMAGE_LENGTH[size], pattern: IMAGE_PATTERN });
  if (image && !isDrawable(image.slice(image.indexOf(',') + 1), MAX_AVATAR_PIXELS)) {
    throw fail(400, `bad or missing field: ${name}`);
  }
  return image;
}

/** Accepts numbers and, for query parameters, decimal strings. */
export function integer(
  fields: Fields,
  name: string,
  {
    min = 0,
    max = Number.MAX_SAFE_INTEGER,
    defaultValue,
  }: { min?: number; max?: number; defaultValue?: number } = {},
): number {
  const value = fields[name];
  const isMissing = value === undefined || value === null || value === '';
  if (isMissing && defaultValue !== undefined) return defaultValue;
  const number = typeof value === 'string' && /^-?\d{1,16}$/.test(value) ? Number(value) : value;
  if (typeof number !== 'number' || !Number.isSafeInteger(number) || number < min || number > max) {
    throw fail(400, `bad or missing field: ${name}`);
  }
  return number;
}

export function flag(fields: Fields, name: string, defaultValue?: boolean): boolean {
  const value = fields[name];
  if (value === undefined && defaultValue !== undefined) return defaultValue;
  if (value === true || value === 'true') return true;
  if (value === false || value === 'false') return false;
  throw fail(400, `bad or missing field: ${name}`);
}

export function record(fields: Fields, name: string): Fields {
  const value = fields[name];
  if (!isRecord(value)) throw fail(400, `bad or missing field: ${name}`);
  return value;
}

/** Reads an array of objects. */
export function records(fields: Fields, name: string, max = 10_000): Fields[] {
  const value = fields[name];
  if (!Array.isArray(value) || value.length > max || !value.every(isRecord)) {
    throw fail(400, `bad or missing field: ${name}`);
  }
  return value;
}

export function texts(fields: Fields, name: string, max = 10_000): string[] {
  const value = fields[name];
  if (!Array.isArray(value) || value.length > max || !value.every((item) => typeof item === 'string')) {
    throw fail(400, `bad or missing field: ${name}`);
  }
  return value;
}
