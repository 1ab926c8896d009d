import {
  Directory,
  DownloadTask,
  type DownloadTaskOptions,
  File,
  FileMode,
  Paths,
  UploadTask,
} from 'expo-file-system';
import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';

const COPY_CHUNK_BYTES = 4 * 1024 * 1024;

const getFile = (name: string) => new File(Paths.cache, ...name.split('/'));

export const storedFilesReady: Promise<void> = Promise.resolve();

/** Only browsers may be unable to store files. */
export const areFilesInMemory = () => false;

const toStoredFile = (name: string, file: File): StoredFile => ({
  name,
  size: file.size ?? 0,
  changedAt: file.modificationTime ?? 0,
});

export function findStoredFile(name: string): StoredFile | null {
  const file = getFile(name);
  return file.exists ? toStoredFile(name, file) : null;
}

/** Lists the files in a folder and its subfolders. */
export function listStoredFiles(folder: string): StoredFile[] {
  const directory = new Directory(Paths.cache, ...folder.split('/'));
  if (!directory.exists) return [];
  return directory.list().flatMap((entry) => {
    const name = `${folder}/${entry.name}`;
    return entry instanceof File ? toStoredFile(name, entry) : listStoredFiles(name);
  });
}

/** Lists the files in the app's cache that are not in any folder. */
export const listLooseFiles = (): StoredFile[] =>
  new Directory(Paths.cache)
    .list()
    .flatMap((entry) => (entry instanceof File ? toStoredFile(entry.name, entry) : []));

/**
 * Copies of picked, captured, recorded or shared files. They are not deleted right after use, because other
 * apps may still be reading them.
 */
const LEFTOVER_FOLDERS = ['ImagePicker', 'ImageManipulator', 'Audio', 'handed-over'];
const LEFTOVER_FILE = /^(VisionCamera_|shared-|[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}\.mp4$)/;

export function isLeftoverCopy(uri: string): boolean {
  const cacheFolder = getPersistentFileUri('-').slice(0, -1); // with a slash at the end
  if (!uri.startsWith(cacheFolder)) return false;
  const name = uri.slice(cacheFolder.length);
  return LEFTOVER_FILE.test(name) || LEFTOVER_FOLDERS.some((folder) => name.startsWith(`${folder}/`));
}

export const listLeftoverCopies = (): StoredFile[] => [
  ...listLooseFiles().filter(({ name }) => LEFTOVER_FILE.test(name)),
  ...LEFTOVER_FOLDERS.flatMap(listStoredFiles),
];

export async function openStoredFile(name: string): Promise<OpenFile> {
  const file = getFile(name);
  if (!file.exists) file.create({ intermediates: true });
  return openHandle(file, FileMode.ReadWrite);
}

/** Reads a piece of an existing file, even while the file grows. Returns fewer bytes at its end. */
export async function readStoredFile(name: string, offset: number, length: number): Promise<Uint8Array> {
  const file = openHandle(getFile(name), FileMode.ReadOnly);
  try {
    return await file.read(offset, length);
  } finally {
    await file.close();
  }
}

function openHandle(file: File, mode: FileMode): OpenFile {
  const handle = file.open(mode);
  // Setting the offset and the operation belong together: another operation must not move the offset in
  // between.
  let lastOperation: Promise<unknown> = Promise.resolve();
  const enqueue = <T>(operation: () => Promise<T>): Promise<T> => {
    const run = lastOperation.then(operation);
    lastOperation = run.catch(() => {});
    return run;
  };
  return {
    size: () => handle.size ?? 0,
    read: (offset, length) =>
      enqueue(() => {
        handle.offset = offset;
        return handle.readBytes(length);
      }),
    write: (offset, bytes) =>
      enqueue(() => {
        handle.offset = offset;
        return handle.writeBytes(bytes);
      }),
    close: () => enqueue(async () => handle.close()),
  };
}

/** Deletes a file or a whole folder, if it exists. */
export async function deleteStoredFile(name: string): Promise<void> {
  const file = getFile(name);
  if (file.exists) return file.delete();
  const directory = new Directory(Paths.cache, ...name.split('/'));
  if (directory.exists) directory.delete();
}

/** Replaces an existing file. */
export async function moveStoredFile(name: string, to: string): Promise<void> {
  const target = getFile(to);
  if (!target.parentDirectory.exists) target.parentDirectory.create({ intermediates: true });
  await getFile(name).move(target, { overwrite: true });
}

/** Returns the URI synchronously. */
export function getStoredFileUriSync(name: string): string | null {
  const file = getFile(name);
  return file.exists ? file.uri : null;
}

/** Returns a URI for images and players, or null if the file does not exist. */
export const getStoredFileUri = async (name: string): Promise<string | null> => getStoredFileUriSync(name);

/** Returns a URI for `openSource` that is valid as long as the file exists. */
export const getPersistentFileUri = (name: string): string => getFile(name).uri;

/** Opens a picked or recorded file. Returns null if its URI is no longer valid. */
export async function openSource(uri: string): Promise<SourceFile | null> {
  const file = new File(uri);
  return file.exists ? openHandle(file, FileMode.ReadOnly) : null;
}

/** Stores a picked file on the device. */
export async function importFile(uri: string, name: string): Promise<void> {
  const source = new File(uri);
  if (!source.exists) throw new Error('Source file not found');
  const target = getFile(name);
  if (!target.parentDirectory.exists) target.parentDirectory.create({ intermediates: true });
  await source.copy(target, { overwrite: true });
}

/** Copies the bytes from `start` up to `end` to the start of another file. */
async function copyRange(from: string, [start, end]: [number, number], to: string) {
  const [source, target] = await Promise.all([openStoredFile(from), openStoredFile(to)]);
  try {
    for (let position = start; position < end; position += COPY_CHUNK_BYTES) {
      const bytes = await source.read(position, Math.min(COPY_CHUNK_BYTES, end - position));
      await target.write(position - start, bytes);
    }
  } finally {
    await Promise.all([source.close(), target.close()]);
  }
}

/** The package does not always report that an aborted transfer has ended. */
async function rejectOnAbort<T>(transfer: Promise<T>, signal: AbortSignal | undefined): Promise<T> {
  let stop = () => {};
  const stopped = new Promise<never>((_, reject) => {
    stop = () => reject(new Error('the transfer was stopped'));
  });
  signal?.addEventListener('abort', stop);
  try {
    return await Promise.race([transfer, stopped]);
  } finally {
    signal?.removeEventListener('abort', stop);
  }
}

/** The package has a single kind of error. Whatever does not mention the file is a connection error. */
const toTransferError = (error: unknown): unknown =>
  /ENOSPC|does not exist/.test(String(error)) ? error : new Error(`network failure: ${error}`);

/** Downloads to a file, starting at `offset`. Returns the HTTP status. */
export async function downloadStoredFile(
  url: string,
  name: string,
  offset: number,
  { headers: { Range: _range, ...headers } = {}, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  const file = getFile(name);
  if (!file.parentDirectory.exists) file.parentDirectory.create({ intermediates: true });
  const options: DownloadTaskOptions = {
    headers,
    signal,
    sessionType: 'foreground',
    onProgress: ({ bytesWritten }) => onProgress?.(bytesWritten - offset),
  };
  // The package requests the rest on its own, and starts over if it receives the whole file instead.
  const resumeState = { url, fileUri: file.uri, isDirectory: false, resumeData: String(offset) };
  const download =
    offset > 0
      ? DownloadTask.fromSavable(resumeState, options).resumeAsync()
      : new DownloadTask(url, file, options).downloadAsync();
  try {
    if (!(await rejectOnAbort(download, signal))) throw new Error('stream download paused');
    return offset > 0 ? 206 : 200;
  } catch (error) {
    const [, status] = /HTTP (\d{3})/.exec(String(error)) ?? [];
    if (status) return Number(status);
    throw toTransferError(error);
  }
}

/** Sends the bytes from `start` up to `end` with PUT. Returns the HTTP status. */
export async function uploadStoredFile(
  url: string,
  name: string,
  [start, end]: [number, number],
  { headers, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  const isWhole = start === 0 && end === findStoredFile(name)?.size;
  const sliceName = isWhole ? name : `${name}.${start}.slice`;
  try {
    if (!isWhole) {
      await deleteStoredFile(sliceName);
      await copyRange(name, [start, end], sliceName);
    }
    const task = new UploadTask(getFile(sliceName), url, {
      httpMethod: 'PUT',
      headers,
      signal,
      sessionType: 'foreground',
      onProgress: ({ bytesSent }) => onProgress?.(bytesSent),
    });
    return (await rejectOnAbort(task.uploadAsync(), signal)).status;
  } catch (error) {
    throw toTransferError(error);
  } finally {
    if (!isWhole) await deleteStoredFile(sliceName);
  }
}
