import { createCrossTabChannel } from './cross-tab-channel';
import { getBlobByUrl } from './file-urls';
import { deleteRecord, readRecords, writeRecord } from './indexed-db';
import { isUrlRetained } from './retained-urls';
import { runInWorker } from './run-in-worker';
import { hasOpenedFile } from './sql-in-worker';
import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';
import type { FilePlace, FileRequest, FileResponse, TransferRequest } from './stored-files-worker';
import { createWorkerCalls, toTransferableBytes } from './worker-calls';

const MOST_ADDRESSES = 500;

const call = createWorkerCalls<FileResponse>(
  () => new Worker(new URL('./stored-files-worker', window.location.href)),
);

const CAN_WRITE = `onmessage = () => postMessage('createSyncAccessHandle' in FileSystemFileHandle.prototype)`;
const ANSWER_LIMIT_MS = 3000;

/**
 * Private windows and pages without HTTPS have no file storage, and some older browsers cannot write to it.
 */
async function hasFiles(): Promise<boolean> {
  try {
    await navigator.storage.getDirectory();
  } catch {
    return false;
  }
  return hasOpenedFile() || (await runInWorker<boolean>(CAN_WRITE, ANSWER_LIMIT_MS)) !== false;
}

let isInMemory = false;

/** Known once `storedFilesReady` has resolved. If true, the files are lost when the page closes. */
export const areFilesInMemory = () => isInMemory;

const ask = (request: FileRequest, options?: Parameters<typeof call>[1]) =>
  call({ ...request, isInMemory } satisfies FileRequest & FilePlace, options);
const askFor = (request: FileRequest) => ask(request);

/** Numbers picked files and transfers. */
let lastNumber = 0;

/** Names, sizes and times have their own records, because reading them from each file would take seconds. */
const known = new Map<string, StoredFile>();
/** Files that are being written. If the page closes meanwhile, they are longer than their records say. */
const growing = new Set<string>();

interface FileRecord extends Omit<StoredFile, 'name'> {
  isGrowing?: boolean;
}

async function readKnown() {
  // Without storage, every file counts as missing.
  const records = readRecords<FileRecord>('stored-files').catch(() => []);
  isInMemory = !(await hasFiles());
  if (isInMemory) return;
  for (const [name, { size, changedAt, isGrowing }] of await records) {
    const file = isGrowing ? await fileOf(name).catch(() => null) : { size, lastModified: changedAt };
    if (file) known.set(name, { name, size: file.size, changedAt: file.lastModified });
  }
}

export const storedFilesReady: Promise<void> = readKnown();

/** All tabs share the same files. */
const tabs = createCrossTabChannel<{ name: string; file: StoredFile | null }>('stored-files');
tabs.listen(({ name, file }) => {
  forgetAddress(name);
  if (file) known.set(name, file);
  else known.delete(name);
});

function note(name: string, size: number) {
  forgetAddress(name);
  known.set(name, { name, size, changedAt: Date.now() });
  if (growing.has(name)) return;
  growing.add(name);
  record(name);
}

function settle(name: string) {
  if (growing.delete(name)) record(name);
}

function record(name: string) {
  const file = known.get(name);
  if (!file || isInMemory) return; // a record would outlive its file, and other tabs cannot see it
  const { size, changedAt } = file;
  const entry: FileRecord = { size, changedAt, isGrowing: growing.has(name) };
  writeRecord('stored-files', name, entry).catch(() => {}); // then the file is downloaded again some day
  tabs.send({ name, file });
}

function forget(name: string) {
  for (const other of [...known.keys()]) {
    if (other !== name && !other.startsWith(`${name}/`)) continue;
    forgetAddress(other);
    known.delete(other);
    growing.delete(other);
    if (isInMemory) continue;
    deleteRecord('stored-files', other).catch(() => {});
    tabs.send({ name: other, file: null });
  }
}

export const findStoredFile = (name: string): StoredFile | null => known.get(name) ?? null;

/** Lists the files in a folder and its subfolders. */
export function listStoredFiles(folder: string): StoredFile[] {
  return [...known.values()].filter(({ name }) => name.startsWith(`${folder}/`));
}

export const listLooseFiles = (): StoredFile[] =>
  [...known.values()].filter(({ name }) => !name.includes('/'));

/** Only phones copy picked files. */
export const listLeftoverCopies = (): StoredFile[] => [];
export const isLeftoverCopy = (_uri: string): boolean => false;

export async function openStoredFile(name: string): Promise<OpenFile> {
  await storedFilesReady;
  let { size = 0 } = await askFor({ op: 'open', name });
  let isWriter = !known.has(name);
  if (isWriter) note(name, size);
  return {
    size: () => known.get(name)?.size ?? size,
    read: async (offset, length) => (await askFor({ op: 'read', name, offset, length })).bytes!,
    async write(offset, bytes) {
      isWriter = true;
      const own = toTransferableBytes(bytes);
      const question: FileRequest = { op: 'write', name, offset, bytes: own };
      size = (await ask(question, { given: [own.buffer] })).size!;
      note(name, size);
    },
    async close() {
      await askFor({ op: 'close', name });
      if (isWriter) settle(name);
    },
  };
}

/** Reads a piece of an existing file, even while the file grows. Returns fewer bytes at its end. */
export const readStoredFile = async (name: string, offset: number, length: number): Promise<Uint8Array> =>
  (await askFor({ op: 'readPiece', name, offset, length })).bytes!;

/** Deletes a file or a whole folder, if it exists. */
export async function deleteStoredFile(name: string): Promise<void> {
  await storedFilesReady;
  await askFor({ op: 'delete', name }).catch((error: Error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
  forget(name);
}

/** Replaces an existing file. */
export async function moveStoredFile(name: string, to: string): Promise<void> {
  await storedFilesReady;
  await askFor({ op: 'move', name, to });
  const { size } = known.get(name) ?? { size: 0 };
  forget(name);
  note(to, size);
  settle(to);
}

async function folderAt(steps: string[], create: boolean): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const step of steps) folder = await folder.getDirectoryHandle(step, { create });
  return folder;
}

/** Every step to a folder is a request to the browser, which a page full of images would repeat for each. */
const folders = new Map<string, Promise<FileSystemDirectoryHandle>>();

async function handleOf(name: string, create = false): Promise<FileSystemFileHandle> {
  const steps = ['kestrup-files', ...name.split('/')];
  const last = steps.pop()!;
  const path = steps.join('/');
  const folder = (!create && folders.get(path)) || folderAt(steps, create);
  folders.set(path, folder);
  try {
    return await (await folder).getFileHandle(last, { create });
  } catch (error) {
    folders.delete(path); // it may have been deleted
    throw error;
  }
}

async function fileOf(name: string): Promise<Blob & { lastModified: number }> {
  if (!isInMemory) return (await handleOf(name)).getFile();
  return new File([(await askFor({ op: 'lookUp', name })).file!], name);
}

/** The URLs of the files that were displayed last. */
const addresses = new Map<string, string>();

function forgetAddress(name: string) {
  const address = addresses.get(name);
  if (address) URL.revokeObjectURL(address);
  addresses.delete(name);
}

/** Returns the URL synchronously, if the file was displayed recently. */
export const getStoredFileUriSync = (name: string): string | null => addresses.get(name) ?? null;

/** Returns false for picked and recorded files, and for files from elsewhere. */
export const isStoredFileUri = (address: string): boolean => [...addresses.values()].includes(address);

/** Returns a URL for images and players, or null if the file does not exist. */
export async function getStoredFileUri(name: string): Promise<string | null> {
  await storedFilesReady;
  const address = addresses.get(name);
  if (address) {
    addresses.delete(name); // the least recently used URL is dropped first
    addresses.set(name, address);
    return address;
  }
  if (!known.has(name)) return null;
  const file = await fileOf(name).catch(() => null);
  if (!file) {
    forget(name); // the browser has deleted it
    return null;
  }
  const made = addresses.get(name) ?? URL.createObjectURL(file);
  addresses.set(name, made);
  if (addresses.size > MOST_ADDRESSES) {
    const [unused] = [...addresses].find(([, other]) => other !== made && !isUrlRetained(other)) ?? [];
    if (unused) forgetAddress(unused);
  }
  return made;
}

/** Returns a URI for `openSource` that is valid as long as the file exists. */
export const getPersistentFileUri = (name: string): string => `stored:${name}`;

/** Rejects if the URI is no longer valid. */
async function sourceAt(uri: string): Promise<Blob> {
  await storedFilesReady;
  const [own] = [...addresses].find(([, address]) => address === uri) ?? [];
  const stored = uri.startsWith('stored:') ? uri.slice('stored:'.length) : own;
  return stored ? fileOf(stored) : getBlobByUrl(uri);
}

/** Opens a picked, recorded or dropped file. Returns null if its URI is no longer valid. */
export async function openSource(uri: string): Promise<SourceFile | null> {
  const blob = await sourceAt(uri).catch(() => null);
  if (!blob) return null;
  const source = ++lastNumber;
  await askFor({ op: 'lend', source, blob });
  return {
    size: () => blob.size,
    read: async (offset, length) => (await askFor({ op: 'readSource', source, offset, length })).bytes!,
    close: async () => void (await askFor({ op: 'giveBack', source })),
  };
}

/** Bypasses the worker if the browser allows it: the worker's script may be unavailable offline. */
async function copyInto(name: string, blob: Blob): Promise<void> {
  const handle = isInMemory ? null : await handleOf(name, true);
  // Some older browsers can write only in workers.
  if (!handle || !('createWritable' in handle)) return void (await askFor({ op: 'keep', name, blob }));
  const target = await handle.createWritable();
  await target.write(blob);
  await target.close();
}

const notFound = () => new Error('Source file not found');

/** Browsers read a picked file only while it is unchanged: it may have been deleted or saved again since. */
const isUnreadable = ({ name }: Error) => name === 'NotReadableError' || name === 'NotFoundError';

/** Stores a picked file on the device, because its URL is lost with the page. */
export async function importFile(uri: string, name: string): Promise<void> {
  const blob = await sourceAt(uri).catch(() => {
    throw notFound();
  });
  note(name, 0);
  try {
    await copyInto(name, blob);
    note(name, blob.size);
    settle(name);
  } catch (error) {
    forget(name);
    throw isUnreadable(error as Error) ? notFound() : error;
  }
}

async function transfer(request: TransferRequest, { headers = {}, signal, onProgress }: TransferOptions) {
  await storedFilesReady;
  const number = ++lastNumber;
  const abort = () => askFor({ op: 'abort', transfer: number }).catch(() => {}); // it has ended with its worker
  signal?.throwIfAborted();
  signal?.addEventListener('abort', abort);
  try {
    return await ask({ ...request, headers, transfer: number }, { onProgress });
  } finally {
    signal?.removeEventListener('abort', abort);
  }
}

/** Downloads to a file, starting at `offset`. Returns the HTTP status. */
export async function fetchInto(
  url: string,
  name: string,
  offset: number,
  options: TransferOptions = {},
): Promise<number> {
  await storedFilesReady;
  const onProgress = (bytes: number) => {
    note(name, offset + bytes);
    options.onProgress?.(bytes);
  };
  try {
    const { status = 0, size } = await transfer(
      { op: 'fetch', name, offset, url },
      { ...options, onProgress },
    );
    if (size !== undefined) note(name, size);
    return status;
  } finally {
    settle(name);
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
