interface Ranked<Item> {
  item: Item;
  /** Index of the first test that passes; lower is better. */
  rank: number;
}

/** Sorts items from best to worst match, without those that pass no test. */
export function rankMatches<Item>(items: Item[], tests: (item: Item) => boolean[]): Ranked<Item>[] {
  return items
    .map((item) => ({ item, rank: tests(item).indexOf(true) }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank);
}
