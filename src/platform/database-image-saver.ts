/** Saves in-memory databases as byte images after a short pause in writing. */
import { readDatabaseImage, writeDatabaseImage } from './database-images';

const SAVE_DELAY_MS = 800;
/** While a busy chat or a long history is loading, there is no such pause. */
const MAX_DELAY_MS = 10_000;
const HEADER = 'SQLite format 3\0';
/** Larger pages are multiples of it. */
const MIN_PAGE_BYTES = 512;

export function looksLikeSqliteImage(image: Uint8Array): boolean {
  if (image.length === 0 || image.length % MIN_PAGE_BYTES !== 0) return false;
  return [...HEADER].every((character, index) => image[index] === character.charCodeAt(0));
}

const isSameImage = (image: Uint8Array, other: Uint8Array) =>
  image.length === other.length && image.every((byte, index) => byte === other[index]);

/**
 * Writes an image that is imported later. Adds a number to the name if another image has it, because the
 * other may hold unsent messages, too.
 */
export async function backUpDatabaseImage(name: string, image: Uint8Array): Promise<void> {
  for (let number = 1; ; number++) {
    const backupName = number === 1 ? name : `${name}-${number}`;
    const existing = await readDatabaseImage(backupName);
    if (!existing) return writeDatabaseImage(backupName, image);
    if (isSameImage(existing, image)) return;
  }
}

export function createDatabaseImageSaver(serialize: (name: string) => Promise<Uint8Array>) {
  /** Images that lack the latest writes. */
  const unsaved = new Map<string, { since: number; timer?: ReturnType<typeof setTimeout> }>();
  /** The last save of each image, finished or running. */
  const saves = new Map<string, Promise<void>>();

  /** Call this after every write. */
  function scheduleSave(name: string) {
    const now = Date.now();
    const { since, timer } = unsaved.get(name) ?? { since: now };
    clearTimeout(timer);
    const saveSoon = () => save(name).catch(() => {}); // the next write tries again
    const delay = Math.min(SAVE_DELAY_MS, since + MAX_DELAY_MS - now);
    unsaved.set(name, { since, timer: setTimeout(saveSoon, delay) });
  }

  async function write(name: string) {
    try {
      const image = await serialize(name);
      // Never overwrite the last good image.
      if (!looksLikeSqliteImage(image)) throw new Error(`not an SQLite image, ${image.length} bytes`);
      await writeDatabaseImage(name, image);
    } catch (error) {
      if (!unsaved.has(name)) unsaved.set(name, { since: Date.now() });
      throw error;
    }
  }

  /** Resolves when the image contains all writes. */
  function save(name: string): Promise<void> {
    if (unsaved.has(name)) {
      clearTimeout(unsaved.get(name)?.timer);
      unsaved.delete(name);
      saves.set(name, write(name));
    }
    return saves.get(name) ?? Promise.resolve();
  }

  /** Cancels pending saves of a database that is being deleted. */
  function cancelSaves(name: string) {
    clearTimeout(unsaved.get(name)?.timer);
    unsaved.delete(name);
    saves.delete(name);
  }

  return { scheduleSave, save, cancelSaves };
}
