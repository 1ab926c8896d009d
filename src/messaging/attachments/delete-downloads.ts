import { deleteStored, listStored, storedFilesReady } from '@/platform/stored-files';
import { DOWNLOAD_FOLDER } from './cache';

const ID_LENGTH = 36;

/** Whatever has come of these files, opened or in pieces. */
export async function deleteDownloads(attachmentIds: string[]): Promise<void> {
  if (attachmentIds.length === 0) return;
  await storedFilesReady;
  const doomed = new Set(attachmentIds);
  const start = DOWNLOAD_FOLDER.length + 1;
  for (const { name } of listStored(DOWNLOAD_FOLDER)) {
    if (!doomed.has(name.slice(start, start + ID_LENGTH))) continue;
    await deleteStored(name).catch(() => {}); // somebody has it open: it goes with the size limit
  }
}
