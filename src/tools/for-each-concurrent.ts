/** Processes the items in order, `concurrency` of them at a time. */
export async function forEachConcurrent<Item>(
  items: Item[],
  concurrency: number,
  processItem: (item: Item) => Promise<unknown>,
): Promise<void> {
  const remaining = items.values();
  const runWorker = async () => {
    for (const item of remaining) await processItem(item);
  };
  await Promise.all(Array.from({ length: concurrency }, runWorker));
}
