import { isValidPersonName } from '@/model/profile-rules';

/** A name of the user's own for somebody, in the two fields of its form. */
export function splitAlias(alias: string | null | undefined): [first: string, last: string] {
  const name = alias ?? '';
  const space = name.indexOf(' ');
  return space < 0 ? [name, ''] : [name.slice(0, space), name.slice(space + 1)];
}

export const joinAlias = (first: string, last: string): string | null =>
  [first.trim(), last.trim()].filter(Boolean).join(' ') || null;

/** What stood there before may stay as it is. */
export const isAllowedName = (text: string, before: string): boolean =>
  text.trim() === before.trim() || text.trim().split(/\s+/).every(isValidPersonName);
