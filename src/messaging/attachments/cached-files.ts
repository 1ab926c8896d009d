import { deleteStoredFile, getStoredFileUriSync } from '@/platform/stored-files';
import { createListeners } from '@/tools/listeners';
import { forgetAttachmentOpened } from './last-opened';

/** A file in the app's cache, by its name there and the URI under which it may be in use. */
interface CachedFile {
  name: string;
  address: string | null;
}

const needs = new Set<(file: CachedFile) => boolean>();
const clearings = createListeners<[names: string[]]>();

/**
 * Protects files from being cleared: those of a message that is being written or sent, and of running
 * transfers.
 */
export const protectFiles = (isFileProtected: (file: CachedFile) => boolean) =>
  void needs.add(isFileProtected);

/** Reports files that the user cleared; they are downloaded again when their chat opens. */
export const onFilesCleared = clearings.on;

export function isFileProtected(name: string): boolean {
  const file = { name, address: getStoredFileUriSync(name) };
  return [...needs].some((need) => need(file));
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
  if (names.length > 0) clearings.emit(names);
}
