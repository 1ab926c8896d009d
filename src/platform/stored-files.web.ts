import { askWorker } from './ask-worker';
import { deleteRecord, readRecords, writeRecord } from './browser-records';
import { isAddressHeld } from './held-addresses';
import { eventsBetweenTabs } from './other-tabs';
import { fileBehind } from './picked-files';
import { hasOpenedFile } from './sql-in-worker';
import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';
import type { FileAnswer, FilePlace, FileRequest, TransferRequest } from './stored-files-worker';
import { createWorkerCalls, ownBytes } from './worker-calls';

const MOST_ADDRESSES = 500;

const call = createWorkerCalls<FileAnswer>(
  () => new Worker(new URL('./stored-files-worker', window.location.href)),
);

const CAN_WRITE = `onmessage = () => postMessage('createSyncAccessHandle' in FileSystemFileHandle.prototype)`;
const ANSWER_LIMIT_MS = 3000;

/** Private windows and pages over plain http refuse files, and some older browsers have no way to write into them. */
async function hasFiles(): Promise<boolean> {
  try {
    await navigator.storage.getDirectory();
  } catch {
    return false;
  }
  return hasOpenedFile() || (await askWorker<boolean>(CAN_WRITE, ANSWER_LIMIT_MS)) !== false;
}

let isInMemory = false;

/** Known once the stored files are ready. They are gone with the page then. */
export const areFilesInMemory = () => isInMemory;

const ask = (request: FileRequest, options?: Parameters<typeof call>[1]) =>
  call({ ...request, isInMemory } satisfies FileRequest & FilePlace, options);
const askFor = (request: FileRequest) => ask(request);

/** Of picked files and transfers. */
let lastNumber = 0;

/** Names, sizes and times stand in records of their own: asking each file would take seconds. */
const known = new Map<string, StoredFile>();
/** Written to at the moment. A page that ends meanwhile leaves them longer than their records say. */
const growing = new Set<string>();

interface FileRecord extends Omit<StoredFile, 'name'> {
  isGrowing?: boolean;
}

async function readKnown() {
  // No storage: every file counts as absent.
  const records = readRecords<FileRecord>('stored-files').catch(() => []);
  isInMemory = !(await hasFiles());
  if (isInMemory) return;
  for (const [name, { size, changedAt, isGrowing }] of await records) {
    const file = isGrowing ? await fileOf(name).catch(() => null) : { size, lastModified: changedAt };
    if (file) known.set(name, { name, size: file.size, changedAt: file.lastModified });
  }
}

export const storedFilesReady: Promise<void> = readKnown();

/** Other tabs see the same files. */
const tabs = eventsBetweenTabs<{ name: string; file: StoredFile | null }>('stored-files');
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
  writeRecord('stored-files', name, entry).catch(() => {}); // then it is fetched again one day
  tabs.tell({ name, file });
}

function forget(name: string) {
  for (const other of [...known.keys()]) {
    if (other !== name && !other.startsWith(`${name}/`)) continue;
    forgetAddress(other);
    known.delete(other);
    growing.delete(other);
    if (isInMemory) continue;
    deleteRecord('stored-files', other).catch(() => {});
    tabs.tell({ name: other, file: null });
  }
}

export const findStored = (name: string): StoredFile | null => known.get(name) ?? null;

/** Of a folder and those in it. */
export function listStored(folder: string): StoredFile[] {
  return [...known.values()].filter(({ name }) => name.startsWith(`${folder}/`));
}

export const listLooseFiles = (): StoredFile[] =>
  [...known.values()].filter(({ name }) => !name.includes('/'));

/** Only phones copy what is picked. */
export const listLeftCopies = (): StoredFile[] => [];
export const isLeftCopy = (_uri: string): boolean => false;

export async function openStored(name: string): Promise<OpenFile> {
  await storedFilesReady;
  let { size = 0 } = await askFor({ op: 'open', name });
  let isWriter = !known.has(name);
  if (isWriter) note(name, size);
  return {
    size: () => known.get(name)?.size ?? size,
    read: async (offset, length) => (await askFor({ op: 'read', name, offset, length })).bytes!,
    async write(offset, bytes) {
      isWriter = true;
      const own = ownBytes(bytes);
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

/** A piece of a file that is there already, also while it grows. Fewer bytes at its end. */
export const readStored = async (name: string, offset: number, length: number): Promise<Uint8Array> =>
  (await askFor({ op: 'readPiece', name, offset, length })).bytes!;

/** A file or a whole folder; nothing when there is none. */
export async function deleteStored(name: string): Promise<void> {
  await storedFilesReady;
  await askFor({ op: 'delete', name }).catch((error: Error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
  forget(name);
}

/** Takes the place of what is there. */
export async function moveStored(name: string, to: string): Promise<void> {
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

/** Each step to a folder is a question to the browser, which a page full of pictures would ask for each of them. */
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
    folders.delete(path); // it may have gone
    throw error;
  }
}

async function fileOf(name: string): Promise<Blob & { lastModified: number }> {
  if (!isInMemory) return (await handleOf(name)).getFile();
  return new File([(await askFor({ op: 'lookUp', name })).file!], name);
}

/** Of the files that were shown last. */
const addresses = new Map<string, string>();

function forgetAddress(name: string) {
  const address = addresses.get(name);
  if (address) URL.revokeObjectURL(address);
  addresses.delete(name);
}

/** At once, if the file was shown lately. */
export const knownAddress = (name: string): string | null => addresses.get(name) ?? null;

/** Else it is a picked or recorded file, or lies elsewhere. */
export const isStoredAddress = (address: string): boolean => [...addresses.values()].includes(address);

/** For images and players; null when there is no such file. */
export async function storedAddress(name: string): Promise<string | null> {
  await storedFilesReady;
  const address = addresses.get(name);
  if (address) {
    addresses.delete(name); // the longest unused is forgotten first
    addresses.set(name, address);
    return address;
  }
  if (!known.has(name)) return null;
  const file = await fileOf(name).catch(() => null);
  if (!file) {
    forget(name); // the browser has cleared it away
    return null;
  }
  const made = addresses.get(name) ?? URL.createObjectURL(file);
  addresses.set(name, made);
  if (addresses.size > MOST_ADDRESSES) {
    const [unused] = [...addresses].find(([, other]) => other !== made && !isAddressHeld(other)) ?? [];
    if (unused) forgetAddress(unused);
  }
  return made;
}

/** For `openSource`, as long as the file lies there. */
export const lastingAddress = (name: string): string => `stored:${name}`;

/** Fails when the address leads nowhere any more. */
async function sourceAt(uri: string): Promise<Blob> {
  await storedFilesReady;
  const [own] = [...addresses].find(([, address]) => address === uri) ?? [];
  const stored = uri.startsWith('stored:') ? uri.slice('stored:'.length) : own;
  return stored ? fileOf(stored) : fileBehind(uri);
}

/** What somebody picked, recorded or dropped; null when its address leads nowhere any more. */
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

/** Without the worker, where the browser can: its script may be missing while there is no network. */
async function copyInto(name: string, blob: Blob): Promise<void> {
  const handle = isInMemory ? null : await handleOf(name, true);
  // Some older browsers write in workers only.
  if (!handle || !('createWritable' in handle)) return void (await askFor({ op: 'keep', name, blob }));
  const target = await handle.createWritable();
  await target.write(blob);
  await target.close();
}

const notFound = () => new Error('Source file not found');

/** Browsers read a picked file only as it was then: it may have been deleted since, or saved anew. */
const isUnreadable = ({ name }: Error) => name === 'NotReadableError' || name === 'NotFoundError';

/** Keeps a picked file on the device: its address dies with the page. */
export async function keepSource(uri: string, name: string): Promise<void> {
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

/** Downloads into a file from `offset` on. Resolves with the status of the answer. */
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

/** Sends the bytes from `start` up to `end` by PUT. Resolves with the status of the answer. */
export async function sendStored(
  url: string,
  name: string,
  [start, end]: [number, number],
  options: TransferOptions = {},
): Promise<number> {
  const { status = 0 } = await transfer({ op: 'send', name, start, end, url }, options);
  return status;
}
