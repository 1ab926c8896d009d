import { deleteStoredFile, listStoredFiles, storedFilesReady } from '@/platform/stored-files';
import { DOWNLOAD_FOLDER } from './cache';
import { notifyFilesCleared } from './cached-files';

const ID_LENGTH = 36;

/** Deletes all downloaded data of these files, decrypted or in pieces. */
export async function deleteDownloads(attachmentIds: string[]): Promise<void> {
  if (attachmentIds.length === 0) return;
  await storedFilesReady;
  const idsToDelete = new Set(attachmentIds);
  const idStart = DOWNLOAD_FOLDER.length + 1;
  const deletedNames: string[] = [];
  for (const { name } of listStoredFiles(DOWNLOAD_FOLDER)) {
    if (!idsToDelete.has(name.slice(idStart, idStart + ID_LENGTH))) continue;
    await deleteStoredFile(name).catch(() => {}); // still open somewhere: the size limit removes it later
    deletedNames.push(name);
  }
  notifyFilesCleared(deletedNames); // they are downloaded again if their chat returns
}
