/** Of an entry that is taller than the view. */
const TALL_ENTRY_TOP = 8;

/**
 * Where to put the top of an entry so that it stands in the middle of the uncovered part of the view. An entry that can
 * be seen whole stays where it is.
 */
export function middlePlace(top: number, size: number, coveredTop: number, height: number): number {
  if (top >= coveredTop && top + size <= coveredTop + height) return top;
  return coveredTop + Math.max(TALL_ENTRY_TOP, (height - size) / 2);
}
