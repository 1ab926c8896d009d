/** A `ref` for a list and the band over its top: what gets the focus in the list is not to come to rest below the band. */
export function belowBand(_height: number): undefined {
  return undefined; // phones have no keys that lead from row to row
}

/** The same for a list with a button over its end, which itself stands outside. */
export const aboveButton = belowBand;
