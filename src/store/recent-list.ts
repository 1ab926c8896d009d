import { type Read, readAll } from '@/model/readers/reader';
import type { SmallFile } from '@/storage/small-files';
import { createKeyedQueue } from '@/tools/keyed-queue';

/** What was used last, the newest first, kept in a file. */
export function createRecentList<Item extends { id: string }>(
  file: SmallFile,
  read: Read<Item | null>,
  atMost: number,
) {
  let items: Item[] = [];
  const inTurn = createKeyedQueue();

  /** Another window may have written the file. */
  async function load(): Promise<Item[]> {
    try {
      const text = await file.read();
      if (text) items = readAll(JSON.parse(text), read);
    } catch {
      // A damaged file is written anew with the next change.
    }
    return items;
  }

  const change = (edit: (items: Item[]) => Item[]) =>
    inTurn('list', async () => {
      items = edit(await load()).slice(0, atMost);
      await file.write(JSON.stringify(items)).catch(() => {}); // then only until the app ends
      return items;
    });

  return {
    load: () => inTurn('list', load),
    add: (item: Item) => change((known) => [item, ...known.filter(({ id }) => id !== item.id)]),
    replace: (wanted: Item[]) => change(() => wanted),
  };
}
