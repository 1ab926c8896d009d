import type { SessionUser } from '@/model/types/session';

/** Letters and numbers of any script, and the full stop. */
export const PERSON_NAME_REGEX = /^[\p{L}\p{N}.]*$/u;

export function isValidPersonName(text: string): boolean {
  return PERSON_NAME_REGEX.test(text);
}

export function stripInvalidPersonNameChars(text: string): string {
  return text.replace(/[^\p{L}\p{N}.]/gu, '');
}

export const TITLE_RULE = 'Название должно начинаться и заканчиваться буквой или цифрой';

/** Returns whether a title starts and ends with a letter or number. Anything may be in between. */
export function hasAlnumEdges(text: string): boolean {
  return /^[\p{L}\p{N}](?:[\s\S]*[\p{L}\p{N}])?$/u.test(text.trim());
}

/** Formats the digits typed so far as DD.MM.YYYY. */
export function formatBirthdayInput(text: string): string {
  const digits = text.replace(/[^0-9]/g, '').slice(0, 8);
  return [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4)].filter(Boolean).join('.');
}

/** Converts DD.MM.YYYY to YYYY-MM-DD. Returns null if there is no such date. */
export function ruDateToIso(text: string): string | null {
  const [, day, month, year] = /^(\d{2})\.(\d{2})\.(\d{4})$/.exec(text.trim()) ?? [];
  if (!day || !month || !year || Number(year) < 100) return null;
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  const iso = `${year}-${month}-${day}`;
  return date.toISOString().slice(0, 10) === iso ? iso : null;
}

/** Does not check whether there is a phone number. Callers that need one must check that too. */
export function phoneNeedsVerification(user: SessionUser | null | undefined): boolean {
  return Boolean(user) && user?.phoneVerified !== true;
}

export type RequiredProfileField = 'phone' | 'displayName';

export function missingRequiredProfileFields(user: SessionUser | null | undefined): RequiredProfileField[] {
  if (!user) return [];
  const fields: RequiredProfileField[] = ['phone', 'displayName'];
  return fields.filter((field) => !user[field]?.trim());
}

/** Accepts a local part, an at sign and a domain whose top level consists of letters, encoded or not. */
export function isEmailAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@.]+(?:\.[^\s@.]+)*\.(?:\p{L}{2,}|xn--[a-z0-9-]+)$/iu.test(text);
}
