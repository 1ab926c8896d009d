import { type Read, readAll } from '@/model/readers/reader';
import { readText, writeText } from '@/platform/files';

/** What was used last, the newest first, kept in a file. Without a path it lives in memory only. */
export function createRecentList<Item extends { id: string }>(
  path: string | null,
  read: Read<Item | null>,
  atMost: number,
) {
  let items: Item[] = [];
  let work: Promise<unknown> = Promise.resolve();

  /** One after another, each from what the file holds: another window may have written there. */
  function change(edit: (items: Item[]) => Item[]): Promise<Item[]> {
    const changed = work.then(async () => {
      const before = await stored();
      items = edit(before).slice(0, atMost);
      // What could not be written is still in memory.
      if (path && items !== before) await writeText(path, JSON.stringify(items)).catch(() => {});
      return items;
    });
    work = changed;
    return changed;
  }

  async function stored(): Promise<Item[]> {
    try {
      const text = path && (await readText(path));
      return text ? readAll(JSON.parse(text), read) : items;
    } catch {
      return items; // a damaged file is written anew with the next change
    }
  }

  return {
    load: () => change((known) => known),
    add: (item: Item) => change((known) => [item, ...known.filter(({ id }) => id !== item.id)]),
    replace: (wanted: Item[]) => change(() => wanted),
  };
}
