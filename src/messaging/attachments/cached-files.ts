import { deleteStoredFile, getStoredFileUriSync } from '@/platform/stored-files';
import { createListeners } from '@/tools/listeners';
import { forgetAttachmentOpened } from './last-opened';

/** A file in the app's cache, by its name there and the URI under which it may be in use. */
interface CachedFile {
  name: string;
  uri: string | null;
}

const protections = new Set<(file: CachedFile) => boolean>();
const clearedListeners = createListeners<[names: string[]]>();

/**
 * Registers a check for files that must not be cleared: those of a message that is being written or sent, and
 * of running transfers.
 */
export const protectFiles = (isProtected: (file: CachedFile) => boolean) => void protections.add(isProtected);

/** Reports files that the user cleared; they are downloaded again when their chat opens. */
export const onFilesCleared = clearedListeners.on;

export function isFileProtected(name: string): boolean {
  const file = { name, uri: getStoredFileUriSync(name) };
  return [...protections].some((isProtected) => isProtected(file));
}

/**
 * Returns true if the file was deleted. A file that is needed or open somewhere is left for a later attempt.
 */
export async function deleteIfUnused(name: string): Promise<boolean> {
  if (isFileProtected(name)) return false;
  return deleteStoredFile(name).then(
    () => true,
    () => false,
  );
}

/** Call once for all files that were cleared together. */
export function notifyFilesCleared(names: string[]) {
  forgetAttachmentOpened(names);
  if (names.length > 0) clearedListeners.emit(names);
}
