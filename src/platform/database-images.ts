import { deleteFile, documentPath, listFolder, moveFile, readBytes, writeBytes } from './files';

const PREFIX = 'image-';

let lastChange: Promise<unknown> = Promise.resolve();

/** An older image that is still being written must not overwrite a newer one. */
function enqueueChange(change: () => Promise<void>): Promise<void> {
  const result = lastChange.then(change);
  lastChange = result.catch(() => {});
  return result;
}

export function readDatabaseImage(name: string): Promise<Uint8Array | null> {
  return readBytes(documentPath(PREFIX + name));
}

/** Keeps the previous image until the new one is complete, because the app may be killed while writing. */
export function writeDatabaseImage(name: string, image: Uint8Array): Promise<void> {
  const temporaryPath = documentPath('unfinished-image');
  return enqueueChange(async () => {
    await writeBytes(temporaryPath, image);
    await moveFile(temporaryPath, documentPath(PREFIX + name));
  });
}

export function deleteDatabaseImage(name: string): Promise<void> {
  return enqueueChange(() => deleteFile(documentPath(PREFIX + name)));
}

export async function listDatabaseImages(): Promise<string[]> {
  const folder = documentPath(PREFIX).slice(0, -PREFIX.length);
  return listFolder(folder)
    .filter((name) => name.startsWith(PREFIX))
    .map((name) => name.slice(PREFIX.length));
}
