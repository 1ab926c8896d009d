interface Ranked<Item> {
  item: Item;
  /** The place of the first test that holds: the lower, the better the match. */
  rank: number;
}

/** The best matches first; what meets no test is left out. */
export function ranked<Item>(items: Item[], tests: (item: Item) => boolean[]): Ranked<Item>[] {
  return items
    .map((item) => ({ item, rank: tests(item).indexOf(true) }))
    .filter(({ rank }) => rank >= 0)
    .sort((a, b) => a.rank - b.rank);
}
