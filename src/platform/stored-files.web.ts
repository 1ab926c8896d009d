import { createCrossTabChannel } from './cross-tab-channel';
import { createInertUrl, getBlobByUrl } from './file-urls';
import { deleteRecord, readRecords, writeRecord } from './indexed-db';
import { isUrlRetained } from './retained-urls';
import { runInWorker } from './run-in-worker';
import { hasOpenedDatabaseFile } from './sql-in-worker';
import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';
import type { FileRequest, FileResponse, StorageMode, TransferRequest } from './stored-files-worker';
import { createWorkerCalls, toTransferableBytes } from './worker-calls';

const MAX_URLS = 500;

const callWorker = createWorkerCalls<FileResponse>(
  () => new Worker(new URL('./stored-files-worker', window.location.href)),
);

const WRITE_CHECK_SCRIPT = `onmessage = () => postMessage('createSyncAccessHandle' in FileSystemFileHandle.prototype)`;
const WRITE_CHECK_TIMEOUT_MS = 3000;

/**
 * Private windows and pages without HTTPS have no file storage, and some older browsers cannot write to it.
 */
async function canStoreFiles(): Promise<boolean> {
  try {
    await navigator.storage.getDirectory();
  } catch {
    return false;
  }
  if (hasOpenedDatabaseFile()) return true; // the databases are written in the same way
  const canWrite = await runInWorker<boolean>(WRITE_CHECK_SCRIPT, WRITE_CHECK_TIMEOUT_MS);
  return canWrite !== false; // null if the check failed: most browsers can
}

let isInMemory = false;

/** Known once `storedFilesReady` has resolved. If true, the files are lost when the page closes. */
export const areFilesInMemory = () => isInMemory;

const sendRequest = (request: FileRequest, options?: Parameters<typeof callWorker>[1]) =>
  callWorker({ ...request, isInMemory } satisfies FileRequest & StorageMode, options);

/** Numbers picked files and transfers. */
let lastId = 0;

/** Names, sizes and times have their own records, because reading them from each file would take seconds. */
const storedFiles = new Map<string, StoredFile>();
/** Files that are being written. If the page closes meanwhile, they are longer than their records say. */
const growingFiles = new Set<string>();

interface FileRecord extends Omit<StoredFile, 'name'> {
  isGrowing?: boolean;
}

async function loadFileRecords() {
  // Without storage, every file counts as missing.
  const records = readRecords<FileRecord>('stored-files').catch(() => []);
  isInMemory = !(await canStoreFiles());
  if (isInMemory) return;
  for (const [name, { size, changedAt, isGrowing }] of await records) {
    const file = isGrowing ? await getFile(name).catch(() => null) : { size, lastModified: changedAt };
    if (file) storedFiles.set(name, { name, size: file.size, changedAt: file.lastModified });
  }
}

export const storedFilesReady: Promise<void> = loadFileRecords();

/** All tabs share the same files. */
const fileChannel = createCrossTabChannel<{ name: string; file: StoredFile | null }>('stored-files');
fileChannel.listen(({ name, file }) => {
  revokeUrl(name);
  if (file) storedFiles.set(name, file);
  else storedFiles.delete(name);
});

/** Call this after every write, and `finishWriting` after the last: only these two states are stored. */
function updateRecord(name: string, size: number) {
  revokeUrl(name);
  storedFiles.set(name, { name, size, changedAt: Date.now() });
  if (growingFiles.has(name)) return;
  growingFiles.add(name);
  saveRecord(name);
}

function finishWriting(name: string) {
  if (growingFiles.delete(name)) saveRecord(name);
}

function saveRecord(name: string) {
  const file = storedFiles.get(name);
  if (!file || isInMemory) return; // a record would outlive its file, and other tabs cannot see it
  const { size, changedAt } = file;
  const entry: FileRecord = { size, changedAt, isGrowing: growingFiles.has(name) };
  writeRecord('stored-files', name, entry).catch(() => {}); // then the file is downloaded again some day
  fileChannel.send({ name, file });
}

/** Removes the record of a file, or those of a whole folder. */
function removeRecords(name: string) {
  for (const other of [...storedFiles.keys()]) {
    const isSameOrInside = other === name || other.startsWith(`${name}/`);
    if (!isSameOrInside) continue;
    revokeUrl(other);
    storedFiles.delete(other);
    growingFiles.delete(other);
    if (isInMemory) continue;
    deleteRecord('stored-files', other).catch(() => {});
    fileChannel.send({ name: other, file: null });
  }
}

export const findStoredFile = (name: string): StoredFile | null => storedFiles.get(name) ?? null;

/** Lists the files in a folder and its subfolders. */
export function listStoredFiles(folder: string): StoredFile[] {
  return [...storedFiles.values()].filter(({ name }) => name.startsWith(`${folder}/`));
}

export const listLooseFiles = (): StoredFile[] =>
  [...storedFiles.values()].filter(({ name }) => !name.includes('/'));

/** Only phones copy picked files. */
export const listLeftoverCopies = (): StoredFile[] => [];
export const isLeftoverCopy = (_uri: string): boolean => false;

export async function openStoredFile(name: string): Promise<OpenFile> {
  await storedFilesReady;
  let { size = 0 } = await sendRequest({ op: 'open', name });
  let isWriter = !storedFiles.has(name);
  if (isWriter) updateRecord(name, size);
  return {
    size: () => storedFiles.get(name)?.size ?? size,
    read: async (offset, length) => (await sendRequest({ op: 'read', name, offset, length })).bytes!,
    async write(offset, bytes) {
      isWriter = true;
      const copy = toTransferableBytes(bytes);
      const request: FileRequest = { op: 'write', name, offset, bytes: copy };
      size = (await sendRequest(request, { transfer: [copy.buffer] })).size!;
      updateRecord(name, size);
    },
    async close() {
      await sendRequest({ op: 'close', name });
      if (isWriter) finishWriting(name);
    },
  };
}

/** Reads a piece of an existing file, even while the file grows. Returns fewer bytes at its end. */
export const readStoredFile = async (name: string, offset: number, length: number): Promise<Uint8Array> =>
  (await sendRequest({ op: 'readSlice', name, offset, length })).bytes!;

/** Deletes a file or a whole folder, if it exists. */
export async function deleteStoredFile(name: string): Promise<void> {
  await storedFilesReady;
  await sendRequest({ op: 'delete', name }).catch((error: Error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
  removeRecords(name);
}

/** Replaces an existing file. */
export async function moveStoredFile(name: string, to: string): Promise<void> {
  await storedFilesReady;
  await sendRequest({ op: 'move', name, to });
  const { size } = storedFiles.get(name) ?? { size: 0 };
  removeRecords(name);
  updateRecord(to, size);
  finishWriting(to);
}

async function openFolder(folderNames: string[], create: boolean): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const folderName of folderNames) folder = await folder.getDirectoryHandle(folderName, { create });
  return folder;
}

/** Every step to a folder is a request to the browser, which a page full of images would repeat for each. */
const folders = new Map<string, Promise<FileSystemDirectoryHandle>>();

async function getHandle(name: string, create = false): Promise<FileSystemFileHandle> {
  const folderNames = ['kestrup-files', ...name.split('/')];
  const fileName = folderNames.pop()!;
  const path = folderNames.join('/');
  const cachedFolder = create ? undefined : folders.get(path);
  const folder = cachedFolder ?? openFolder(folderNames, create);
  folders.set(path, folder);
  try {
    return await (await folder).getFileHandle(fileName, { create });
  } catch (error) {
    folders.delete(path); // it may have been deleted
    throw error;
  }
}

async function getFile(name: string): Promise<Blob & { lastModified: number }> {
  if (!isInMemory) return (await getHandle(name)).getFile();
  return new File([(await sendRequest({ op: 'getFile', name })).file!], name);
}

/** The URLs of the files that were displayed last. */
const urls = new Map<string, string>();

function revokeUrl(name: string) {
  const url = urls.get(name);
  if (url) URL.revokeObjectURL(url);
  urls.delete(name);
}

/** Returns the URL synchronously, if the file was displayed recently. */
export const getStoredFileUriSync = (name: string): string | null => urls.get(name) ?? null;

/** Returns false for picked and recorded files, and for files from elsewhere. */
export const isStoredFileUri = (url: string): boolean => [...urls.values()].includes(url);

/** Returns a URL for images and players, or null if the file does not exist. */
export async function getStoredFileUri(name: string): Promise<string | null> {
  await storedFilesReady;
  const url = urls.get(name);
  if (url) {
    urls.delete(name); // the least recently used URL is dropped first
    urls.set(name, url);
    return url;
  }
  if (!storedFiles.has(name)) return null;
  const file = await getFile(name).catch(() => null);
  if (!file) {
    removeRecords(name); // the browser has deleted it
    return null;
  }
  const newUrl = urls.get(name) ?? createInertUrl(file);
  urls.set(name, newUrl);
  if (urls.size > MAX_URLS) {
    const [unused] = [...urls].find(([, other]) => other !== newUrl && !isUrlRetained(other)) ?? [];
    if (unused) revokeUrl(unused);
  }
  return newUrl;
}

/** Returns a URI for `openSource` that is valid as long as the file exists. */
export const getPersistentFileUri = (name: string): string => `stored:${name}`;

/** Rejects if the URI is no longer valid. */
async function resolveSource(uri: string): Promise<Blob> {
  await storedFilesReady;
  const [storedName] = [...urls].find(([, url]) => url === uri) ?? [];
  const name = uri.startsWith('stored:') ? uri.slice('stored:'.length) : storedName;
  return name ? getFile(name) : getBlobByUrl(uri);
}

/** Opens a picked, recorded or dropped file. Returns null if its URI is no longer valid. */
export async function openSource(uri: string): Promise<SourceFile | null> {
  const blob = await resolveSource(uri).catch(() => null);
  if (!blob) return null;
  const source = ++lastId;
  await sendRequest({ op: 'addSource', source, blob });
  return {
    size: () => blob.size,
    read: async (offset, length) => (await sendRequest({ op: 'readSource', source, offset, length })).bytes!,
    close: async () => void (await sendRequest({ op: 'removeSource', source })),
  };
}

/** Bypasses the worker if the browser allows it: the worker's script may be unavailable offline. */
async function writeBlob(name: string, blob: Blob): Promise<void> {
  const handle = isInMemory ? null : await getHandle(name, /* create */ true);
  // Some older browsers can write only in workers.
  if (!handle || !('createWritable' in handle)) return void (await sendRequest({ op: 'import', name, blob }));
  const target = await handle.createWritable();
  await target.write(blob);
  await target.close();
}

const createNotFoundError = () => new Error('Source file not found');

/** Browsers read a picked file only while it is unchanged: it may have been deleted or saved again since. */
const isUnreadable = ({ name }: Error) => name === 'NotReadableError' || name === 'NotFoundError';

/** Stores a picked file on the device, because its URL is lost with the page. */
export async function importFile(uri: string, name: string): Promise<void> {
  const blob = await resolveSource(uri).catch(() => {
    throw createNotFoundError();
  });
  updateRecord(name, 0);
  try {
    await writeBlob(name, blob);
    updateRecord(name, blob.size);
    finishWriting(name);
  } catch (error) {
    removeRecords(name);
    throw isUnreadable(error as Error) ? createNotFoundError() : error;
  }
}

async function transfer(request: TransferRequest, { headers = {}, signal, onProgress }: TransferOptions) {
  await storedFilesReady;
  const number = ++lastId;
  // If the worker has crashed, the transfer has ended with it.
  const abort = () => sendRequest({ op: 'abort', transfer: number }).catch(() => {});
  signal?.throwIfAborted();
  signal?.addEventListener('abort', abort);
  try {
    return await sendRequest({ ...request, headers, transfer: number }, { onProgress });
  } finally {
    signal?.removeEventListener('abort', abort);
  }
}

/** Downloads to a file, starting at `offset`. Returns the HTTP status. */
export async function downloadStoredFile(
  url: string,
  name: string,
  offset: number,
  options: TransferOptions = {},
): Promise<number> {
  await storedFilesReady;
  const onProgress = (bytes: number) => {
    updateRecord(name, offset + bytes);
    options.onProgress?.(bytes);
  };
  try {
    const { status = 0, size } = await transfer(
      { op: 'fetch', name, offset, url },
      { ...options, onProgress },
    );
    if (size !== undefined) updateRecord(name, size);
    return status;
  } finally {
    finishWriting(name);
  }
}

/** Sends the bytes from `start` up to `end` with PUT. Returns the HTTP status. */
export async function uploadStoredFile(
  url: string,
  name: string,
  [start, end]: [number, number],
  options: TransferOptions = {},
): Promise<number> {
  const { status = 0 } = await transfer({ op: 'send', name, start, end, url }, options);
  return status;
}
