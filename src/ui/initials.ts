import { firstGraphemes } from '@/model/graphemes';

/** Followed by a variation selector, such a character is an emoji. */
const LEADING_SYMBOLS = /^[\p{P}\p{Sm}\p{Sc}\p{Sk}]+(?!\uFE0F)/u;

/** Returns the first letters of the first two words. */
export function initialsOf(name: string): string {
  const words = name
    .split(/\s+/)
    .map((word) => word.replace(LEADING_SYMBOLS, ''))
    .filter(Boolean)
    .slice(0, 2);
  return words.map((word) => firstGraphemes(word).toUpperCase()).join('') || '?';
}
