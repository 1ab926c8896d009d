/** Distance of an entry from the top of the view if it is too tall to be centred. */
const TALL_ENTRY_TOP = 8;

/**
 * Returns the top of an entry so that it is centred in the uncovered part of the view. An entry that is fully
 * visible stays in place.
 */
export function getCentredTop(top: number, size: number, coveredTop: number, height: number): number {
  if (top >= coveredTop && top + size <= coveredTop + height) return top;
  return coveredTop + Math.max(TALL_ENTRY_TOP, (height - size) / 2);
}
