import { getActiveAccountScope, sanitizeAccountScope } from '@/core/account-scope';
import { perAccountAndMode } from '@/core/account-store';
import { isDecoyMode } from '@/core/current-account';
import { deleteFile, documentPath, readText, writeText } from '@/platform/files';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';

/**
 * A small text file next to the database. Behind the decoy PIN it is a separate one, in memory, which starts
 * empty. Get the file once at the start of an operation, so that late writes still go to the right one.
 */
export interface DecoyAwareFile {
  /** Resolves with null if there is no file. */
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  remove(): Promise<void>;
}

const decoyFiles = perAccountAndMode(() => new Map<string, string>());

function selectFile(name: string, realFile: DecoyAwareFile): DecoyAwareFile {
  if (!isDecoyMode()) return realFile;
  const files = decoyFiles();
  return {
    read: async () => files.get(name) ?? null,
    write: async (text) => void files.set(name, text),
    remove: async () => void files.delete(name),
  };
}

export const decoyAwareFile = (path: string): DecoyAwareFile =>
  selectFile(path, {
    read: () => readText(path),
    write: (text) => writeText(path, text),
    remove: () => deleteFile(path),
  });

/** Returns an entry of the secure store. */
export const decoyAwareVaultEntry = (name: string): DecoyAwareFile =>
  selectFile(name, {
    read: () => getItem(name),
    write: (text) => setItem(name, text),
    remove: () => deleteItem(name),
  });

/** Returns the path of a small JSON file that belongs to the signed-in account. */
export const accountFilePath = (name: string): string =>
  documentPath(`${name}-${sanitizeAccountScope(getActiveAccountScope() ?? '')}.json`);

export const accountFile = (name: string): DecoyAwareFile => decoyAwareFile(accountFilePath(name));
