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

/** True when a title begins and ends with a letter or a number; what lies between is free. */
export function hasAlnumEdges(text: string): boolean {
  return /^[\p{L}\p{N}](?:[\s\S]*[\p{L}\p{N}])?$/u.test(text.trim());
}

/** Lays typed digits out as DD.MM.YYYY so far. */
export function formatBirthdayInput(text: string): string {
  const digits = text.replace(/[^0-9]/g, '').slice(0, 8);
  return [digits.slice(0, 2), digits.slice(2, 4), digits.slice(4)].filter(Boolean).join('.');
}

/** YYYY-MM-DD of a date that exists, written DD.MM.YYYY; else null. */
export function ruDateToIso(text: string): string | null {
  const [, day, month, year] = /^(\d{2})\.(\d{2})\.(\d{4})$/.exec(text.trim()) ?? [];
  if (!day || !month || !year || Number(year) < 100) return null;
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  const iso = `${year}-${month}-${day}`;
  return date.toISOString().slice(0, 10) === iso ? iso : null;
}

/** Does not look at the phone itself: callers that mean a phone that is there test that too. */
export function phoneNeedsVerification(user: SessionUser | null | undefined): boolean {
  return Boolean(user) && user?.phoneVerified !== true;
}

export type RequiredProfileField = 'phone' | 'displayName';

export function missingRequiredProfileFields(user: SessionUser | null | undefined): RequiredProfileField[] {
  if (!user) return [];
  const fields: RequiredProfileField[] = ['phone', 'displayName'];
  return fields.filter((field) => !user[field]?.trim());
}

/** Any address made of a local part, an at sign and a domain with a top-level part of letters, encoded or not. */
export function isEmailAddress(text: string): boolean {
  return /^[^\s@]+@[^\s@.]+(?:\.[^\s@.]+)*\.(?:\p{L}{2,}|xn--[a-z0-9-]+)$/iu.test(text);
}
