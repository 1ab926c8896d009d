import { truncateFileName } from '@/messaging/attachments/cache';
import {
  copyIntoGrantedFolder,
  createSubfolder,
  listGrantedFolder,
  requestFolderAccess,
  saveToDownloads,
} from '@/platform/downloads';
import {
  clearDownloadsFolderUri,
  getDownloadsFolderUri,
  setDownloadsFolderUri,
} from '@/session/secure-vault';
import { createDevLogger } from '@/tools/dev-logger';

const FOLDER = 'Kestrup';

const log = createDevLogger('downloads');

/** Makes a file name from another user safe: it must not lead out of our folder. */
function sanitizeFileName(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: no folder accepts them
  const safeName = name.replace(/[/\\:\u0000-\u001F]/g, '_');
  const isEmptyOrDots = /^\.*$/.test(safeName);
  return isEmptyOrDots ? 'file' : truncateFileName(safeName);
}

const getLastSegment = (uri: string) =>
  decodeURIComponent(uri)
    .split(/[/:]/)
    .filter((segment) => segment !== '')
    .at(-1);

/** Returns our folder inside the one that the user grants, or null if they refuse. */
async function requestAppFolder(): Promise<string | null> {
  const grantedFolder = await requestFolderAccess();
  if (!grantedFolder) return null;
  const children = await listGrantedFolder(grantedFolder).catch(() => []); // a new folder is created instead
  const folder =
    children.find((child) => getLastSegment(child) === FOLDER) ??
    (await createSubfolder(grantedFolder, FOLDER).catch(() => grantedFolder));
  await setDownloadsFolderUri(folder).catch(() => {}); // the user is asked again next time
  return folder;
}

/** Copies the file into the folder. If that fails, returns false, and the user must choose a folder again. */
async function copyIntoFolder(uri: string, folder: string, name: string): Promise<boolean> {
  try {
    await copyIntoGrantedFolder(uri, folder, name);
    return true;
  } catch (error) {
    log('the chosen folder is no longer writable', { error: String(error) });
    await clearDownloadsFolderUri();
    return false;
  }
}

/** Asks for a folder if none was chosen yet, and once more if the chosen one is not writable. */
async function saveToGrantedFolder(uri: string, name: string): Promise<boolean> {
  const folder = (await getDownloadsFolderUri()) || (await requestAppFolder());
  if (!folder) return false;
  if (await copyIntoFolder(uri, folder, name)) return true;
  const newFolder = await requestAppFolder();
  return newFolder !== null && copyIntoFolder(uri, newFolder, name);
}

/** Saves a file to the folder "Kestrup" in the device's downloads. Returns whether it worked. */
export async function saveToKestrupFolder(
  uri: string,
  file: { name: string; mime: string },
): Promise<boolean> {
  const name = sanitizeFileName(file.name);
  try {
    await saveToDownloads(uri, { name, mime: file.mime }, FOLDER);
    return true;
  } catch (error) {
    log('saving to the system’s downloads failed', { error: String(error) });
  }
  try {
    return await saveToGrantedFolder(uri, name);
  } catch (error) {
    log('saving failed', { error: String(error) });
    return false;
  }
}
