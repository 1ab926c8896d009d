/**
 * Returns a `ref` for the parent of a list and the band over its top: rows that get the focus must not end up
 * behind the band.
 */
export function topScrollMarginRef(_height: number): undefined {
  return undefined; // phones have no keys that move from row to row
}

/** Like `topScrollMarginRef`, for a list with a button over its end that is itself outside the list. */
export const bottomScrollMarginRef = topScrollMarginRef;
