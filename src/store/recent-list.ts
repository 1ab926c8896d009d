import { type Parser, parseAll } from '@/model/parsers/parser';
import type { DecoyAwareFile } from '@/storage/decoy-aware-files';
import { createKeyedQueue } from '@/tools/keyed-queue';

/** Creates a list of the most recently used items, newest first, stored in a file. */
export function createRecentList<Item extends { id: string }>(
  file: DecoyAwareFile,
  parseItem: Parser<Item | null>,
  maxItems: number,
) {
  let items: Item[] = [];
  const withLock = createKeyedQueue();

  /** Reads the file again, as another window may have written it. */
  async function load(): Promise<Item[]> {
    try {
      const text = await file.read();
      if (text) items = parseAll(JSON.parse(text), parseItem);
    } catch {
      // The next change overwrites a damaged file.
    }
    return items;
  }

  const change = (update: (items: Item[]) => Item[]) =>
    withLock('list', async () => {
      items = update(await load()).slice(0, maxItems);
      await file.write(JSON.stringify(items)).catch(() => {}); // then it only lasts until the app closes
      return items;
    });

  return {
    load: () => withLock('list', load),
    add: (item: Item) => change((current) => [item, ...current.filter(({ id }) => id !== item.id)]),
    replace: (nextItems: Item[]) => change(() => nextItems),
  };
}
