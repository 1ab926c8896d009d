import { isValidPersonName } from '@/model/profile-rules';

/** Splits the user's own name for a contact into the two fields of its form. */
export function splitAlias(alias: string | null | undefined): [first: string, last: string] {
  const name = alias ?? '';
  const spaceIndex = name.indexOf(' ');
  return spaceIndex < 0 ? [name, ''] : [name.slice(0, spaceIndex), name.slice(spaceIndex + 1)];
}

export const joinAlias = (first: string, last: string): string | null =>
  [first.trim(), last.trim()].filter(Boolean).join(' ') || null;

/** An unchanged name is allowed even if it is invalid. */
export const isAllowedName = (text: string, originalName: string): boolean =>
  text.trim() === originalName.trim() || text.trim().split(/\s+/).every(isValidPersonName);
