interface Ranked<Item> {
  item: Item;
  /** Index of the first criterion that the item meets; lower is better. */
  rank: number;
}

/**
 * Sorts items from best to worst match and omits those that meet no criterion. `checkCriteria` returns
 * whether an item meets each criterion, the most important one first.
 */
export function rankMatches<Item>(items: Item[], checkCriteria: (item: Item) => boolean[]): Ranked<Item>[] {
  return items
    .map((item) => ({ item, rank: checkCriteria(item).indexOf(true) }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank);
}
