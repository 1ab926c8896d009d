/** Of an entry that is taller than the view. */
const TALL_ENTRY_TOP = 8;

/**
 * Where the top of an entry goes that is wanted in the middle of what nothing covers. It stays where it is if all of it
 * can be seen.
 */
export function middlePlace(top: number, size: number, coveredTop: number, height: number): number {
  if (top >= coveredTop && top + size <= coveredTop + height) return top;
  return coveredTop + Math.max(TALL_ENTRY_TOP, (height - size) / 2);
}
