const SIGNS = /^[\p{P}\p{Sm}\p{Sc}\p{Sk}]+/u;

/** The first letters of the first two words. By code points: half an emoji is no initial. */
export function initialsOf(name: string): string {
  const words = name
    .split(/\s+/)
    .map((word) => word.replace(SIGNS, ''))
    .filter(Boolean)
    .slice(0, 2);
  return words.map((word) => [...word][0]?.toUpperCase() ?? '').join('') || '?';
}
