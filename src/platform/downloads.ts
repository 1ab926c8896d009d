import { requireOptionalNativeModule } from 'expo';
import { File, FileMode } from 'expo-file-system';
import { StorageAccessFramework } from 'expo-file-system/legacy';
import { openSource } from './stored-files';
import type { SourceFile } from './stored-files-types';

/** Writes to the Downloads folder that all apps share. Resolves when the file is complete. */
interface DownloadsSaver {
  saveToDownloads(sourceUri: string, fileName: string, mimeType: string, subfolder: string): Promise<void>;
}

const saver = requireOptionalNativeModule<DownloadsSaver>('DownloadsSaver');

const COPY_CHUNK_BYTES = 4 * 1024 * 1024;
/** With any other type, the system would append its own extension to the name. */
const GENERIC_MIME_TYPE = 'application/octet-stream';

export async function saveToDownloads(
  uri: string,
  { name, mime }: { name: string; mime: string },
  subfolder: string,
): Promise<void> {
  if (!saver) throw new Error('this build has no downloads module');
  await saver.saveToDownloads(uri, name, mime, subfolder);
}

/**
 * Lets the user grant access to a folder. Returns null if they decline. The system never grants access to
 * "Download" itself.
 */
export async function requestFolderAccess(): Promise<string | null> {
  const documents = StorageAccessFramework.getUriForDirectoryInRoot('Documents');
  const permission = await StorageAccessFramework.requestDirectoryPermissionsAsync(documents);
  return permission.granted ? permission.directoryUri : null;
}

/** Returns the URIs of all files and folders in a granted folder. */
export const listGrantedFolder = (folder: string): Promise<string[]> =>
  StorageAccessFramework.readDirectoryAsync(folder);

export const createSubfolder = (parent: string, name: string): Promise<string> =>
  StorageAccessFramework.makeDirectoryAsync(parent, name);

/** Copies a file into a granted folder. `name` includes the extension. */
export async function copyIntoGrantedFolder(uri: string, folder: string, name: string): Promise<void> {
  const source = await openSource(uri);
  if (!source) throw new Error('Source file not found');
  try {
    const copy = new File(await StorageAccessFramework.createFileAsync(folder, name, GENERIC_MIME_TYPE));
    await copyContent(copy, source).catch((error) => {
      copy.delete(); // a partial file would pass for a complete one
      throw error;
    });
  } finally {
    await source.close();
  }
}

/** The package's own copy function deletes the target first, and then has nowhere to write. */
async function copyContent(copy: File, source: SourceFile) {
  const target = copy.open(FileMode.WriteOnly);
  try {
    for (let offset = 0; offset < source.size(); offset += COPY_CHUNK_BYTES) {
      await target.writeBytes(await source.read(offset, COPY_CHUNK_BYTES));
    }
  } finally {
    target.close();
  }
}
