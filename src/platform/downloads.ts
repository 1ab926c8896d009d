import { requireOptionalNativeModule } from 'expo';
import { File, FileMode } from 'expo-file-system';
import { StorageAccessFramework } from 'expo-file-system/legacy';
import { openSource } from './stored-files';
import type { SourceFile } from './stored-files-types';

/** Writes into the folder that every app's downloads share. Done when the file is whole. */
interface DownloadsSaver {
  saveToDownloads(sourceUri: string, fileName: string, mimeType: string, subfolder: string): Promise<void>;
}

const saver = requireOptionalNativeModule<DownloadsSaver>('DownloadsSaver');

const COPY_AT_ONCE = 4 * 1024 * 1024;
/** The system would add an ending of its own to the name of any other type. */
const TYPE_WITHOUT_ENDING = 'application/octet-stream';

export async function saveToDownloads(
  uri: string,
  { name, mime }: { name: string; mime: string },
  subfolder: string,
): Promise<void> {
  if (!saver) throw new Error('no module for downloads in this build');
  await saver.saveToDownloads(uri, name, mime, subfolder);
}

/** Asks for a folder of the device. Null when the person refuses. The system grants no access to "Download" itself. */
export async function askForFolder(): Promise<string | null> {
  const documents = StorageAccessFramework.getUriForDirectoryInRoot('Documents');
  const answer = await StorageAccessFramework.requestDirectoryPermissionsAsync(documents);
  return answer.granted ? answer.directoryUri : null;
}

/** The addresses of what lies in such a folder. */
export const listGrantedFolder = (folder: string): Promise<string[]> =>
  StorageAccessFramework.readDirectoryAsync(folder);

export const makeGrantedFolder = (parent: string, name: string): Promise<string> =>
  StorageAccessFramework.makeDirectoryAsync(parent, name);

/** Copies a file into such a folder, under its whole name. */
export async function copyIntoGrantedFolder(uri: string, folder: string, name: string): Promise<void> {
  const source = await openSource(uri);
  if (!source) throw new Error('Source file not found');
  try {
    const copy = new File(await StorageAccessFramework.createFileAsync(folder, name, TYPE_WITHOUT_ENDING));
    await fill(copy, source).catch((error) => {
      copy.delete(); // half a file would pass for a whole one
      throw error;
    });
  } finally {
    await source.close();
  }
}

/** The package's own copying replaces a file by deleting it first, and then finds no place to write to. */
async function fill(copy: File, source: SourceFile) {
  const target = copy.open(FileMode.WriteOnly);
  try {
    for (let at = 0; at < source.size(); at += COPY_AT_ONCE) {
      await target.writeBytes(await source.read(at, COPY_AT_ONCE));
    }
  } finally {
    target.close();
  }
}
