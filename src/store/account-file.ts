import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { perWorld } from '@/core/account-store';
import { isDecoyMode } from '@/core/this-account';
import { deleteFile, documentPath, readText, writeText } from '@/platform/files';

export interface SmallFile {
  /** Null when there is none. */
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  remove(): Promise<void>;
}

const madeUpFiles = perWorld(() => new Map<string, string>());

/**
 * What screens keep beside the database, as the chats on show have it: behind the decoy PIN it lies in memory. Asked for
 * once at the start of a piece of work, it takes late texts to where they belong.
 */
export function smallFile(path: string): SmallFile {
  if (!isDecoyMode()) {
    return {
      read: () => readText(path),
      write: (text) => writeText(path, text),
      remove: () => deleteFile(path),
    };
  }
  const files = madeUpFiles();
  return {
    read: async () => files.get(path) ?? null,
    write: async (text) => void files.set(path, text),
    remove: async () => void files.delete(path),
  };
}

/** The path of a small JSON file that belongs to whoever is signed in now. */
export const accountFilePath = (name: string): string =>
  documentPath(`${name}-${sanitizeAccountScope(getActiveAccountScope() ?? '')}.json`);

export const accountFile = (name: string): SmallFile => smallFile(accountFilePath(name));
