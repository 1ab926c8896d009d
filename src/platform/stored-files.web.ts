import { deleteRecord, readRecords, writeRecord } from './browser-records';
import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';
import type { FileAnswer, FileRequest } from './stored-files-worker';

const MOST_ADDRESSES = 500;
const READ_AT_ONCE = 4 * 1024 * 1024;

type Answered = NonNullable<FileAnswer['result']>;
interface Waiting {
  resolve(result: Answered): void;
  reject(error: Error): void;
  onProgress?(bytes: number): void;
}

let worker: Worker | null = null;
let lastId = 0;
const waiting = new Map<number, Waiting>();

function startWorker(): Worker {
  const started = new Worker(new URL('./stored-files-worker', window.location.href));
  started.onmessage = ({ data }: MessageEvent<FileAnswer>) => {
    const asked = waiting.get(data.id);
    if (data.progress !== undefined) return asked?.onProgress?.(data.progress);
    waiting.delete(data.id);
    if (data.error) asked?.reject(new DOMException(data.error.message, data.error.name));
    else asked?.resolve(data.result ?? {});
  };
  return started;
}

function ask(request: FileRequest, { onProgress, signal }: TransferOptions = {}): Promise<Answered> {
  worker ??= startWorker();
  const id = ++lastId;
  const stop = () => void ask({ op: 'abort', request: id });
  return new Promise<Answered>((resolve, reject) => {
    if (signal?.aborted) return reject(new DOMException('stopped', 'AbortError'));
    signal?.addEventListener('abort', stop);
    waiting.set(id, { resolve, reject, onProgress });
    const bytes = request.op === 'write' ? request.bytes : null;
    // Only bytes that fill their memory may change hands; others are copied.
    const isWhole = bytes !== null && bytes.byteLength === bytes.buffer.byteLength;
    worker!.postMessage({ id, request }, isWhole ? [bytes.buffer] : []);
  }).finally(() => signal?.removeEventListener('abort', stop));
}

/** Names, sizes and times stand in records of their own: asking each file would take seconds. */
const known = new Map<string, StoredFile>();
const openFiles = new Map<string, number>();

export const storedFilesReady: Promise<void> = readRecords<Omit<StoredFile, 'name'>>('stored-files')
  .then((records) => {
    for (const [name, file] of records) known.set(name, { name, ...file });
  })
  .catch(() => {}); // no storage: every file counts as absent

function note(name: string, size: number) {
  forgetAddress(name);
  const changedAt = Date.now();
  known.set(name, { name, size, changedAt });
}

/** Once nobody writes into it any more. */
function record(name: string) {
  const file = known.get(name);
  if (!file) return;
  const { size, changedAt } = file;
  writeRecord('stored-files', name, { size, changedAt }).catch(() => {}); // then it is fetched again one day
}

function forget(name: string) {
  for (const other of [...known.keys()]) {
    if (other !== name && !other.startsWith(`${name}/`)) continue;
    forgetAddress(other);
    known.delete(other);
    deleteRecord('stored-files', other).catch(() => {});
  }
}

export const findStored = (name: string): StoredFile | null => known.get(name) ?? null;

/** Of a folder and those in it. */
export function listStored(folder: string): StoredFile[] {
  return [...known.values()].filter(({ name }) => name.startsWith(`${folder}/`));
}

export async function openStored(name: string): Promise<OpenFile> {
  let { size = 0 } = await ask({ op: 'open', name });
  if (!known.has(name)) note(name, size);
  openFiles.set(name, (openFiles.get(name) ?? 0) + 1);
  return {
    size: () => known.get(name)?.size ?? size,
    read: async (offset, length) => (await ask({ op: 'read', name, offset, length })).bytes!,
    async write(offset, bytes) {
      size = (await ask({ op: 'write', name, offset, bytes })).size!;
      note(name, size);
    },
    async close() {
      const uses = (openFiles.get(name) ?? 1) - 1;
      if (uses > 0) openFiles.set(name, uses);
      else openFiles.delete(name);
      await ask({ op: 'close', name });
      record(name);
    },
  };
}

/** A file or a whole folder; nothing when there is none. */
export async function deleteStored(name: string): Promise<void> {
  forget(name);
  await ask({ op: 'delete', name }).catch((error: Error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
}

/** Takes the place of what is there. */
export async function moveStored(name: string, to: string): Promise<void> {
  await ask({ op: 'move', name, to });
  const { size } = known.get(name) ?? { size: 0 };
  forget(name);
  note(to, size);
  record(to);
}

async function fileOf(name: string): Promise<File> {
  const steps = ['kestrup-files', ...name.split('/')];
  const last = steps.pop()!;
  let folder = await navigator.storage.getDirectory();
  for (const step of steps) folder = await folder.getDirectoryHandle(step);
  return (await folder.getFileHandle(last)).getFile();
}

const addresses = new Map<string, string>();

function forgetAddress(name: string) {
  const address = addresses.get(name);
  if (address) URL.revokeObjectURL(address);
  addresses.delete(name);
}

/** At once, if the file was shown lately. */
export const knownAddress = (name: string): string | null => addresses.get(name) ?? null;

/** For images and players; null when there is no such file. */
export async function storedAddress(name: string): Promise<string | null> {
  const address = addresses.get(name);
  if (address) {
    addresses.delete(name); // to the end of the line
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
  if (addresses.size > MOST_ADDRESSES) forgetAddress(addresses.keys().next().value!);
  return made;
}

/** What somebody picked, recorded or dropped; null when its address leads nowhere any more. */
export async function openSource(uri: string): Promise<SourceFile | null> {
  const [, stored] = /^stored:(.*)/.exec(uri) ?? [];
  const reading = stored ? fileOf(stored) : fetch(uri).then((response) => response.blob());
  const blob = await reading.catch(() => null);
  if (!blob) return null;
  return {
    size: () => blob.size,
    read: async (offset, length) => new Uint8Array(await blob.slice(offset, offset + length).arrayBuffer()),
    close: async () => {},
  };
}

/** Keeps a picked file on the device: its address dies with the page. */
export async function keepSource(uri: string, name: string): Promise<void> {
  const source = await openSource(uri);
  if (!source) throw new Error('Source file not found');
  const file = await openStored(name);
  try {
    for (let at = 0; at < source.size(); at += READ_AT_ONCE) {
      await file.write(at, await source.read(at, READ_AT_ONCE));
    }
  } finally {
    await file.close();
  }
}

/** Downloads into a file from `offset` on. Resolves with the status of the answer. */
export async function fetchInto(
  url: string,
  name: string,
  offset: number,
  options: TransferOptions = {},
): Promise<number> {
  const { headers = {} } = options;
  const onProgress = (bytes: number) => {
    note(name, offset + bytes);
    options.onProgress?.(bytes);
  };
  try {
    const { status = 0, size } = await ask(
      { op: 'fetch', name, offset, url, headers },
      { ...options, onProgress },
    );
    if (size !== undefined) note(name, size);
    return status;
  } finally {
    record(name);
  }
}

/** A finished file lends its own bytes; one that still grows has to be read by whoever writes it. */
async function pieceOf(name: string, start: number, end: number): Promise<Blob> {
  if (!openFiles.has(name)) return (await fileOf(name)).slice(start, end);
  const parts: Uint8Array<ArrayBuffer>[] = [];
  for (let offset = start; offset < end; offset += READ_AT_ONCE) {
    const { bytes } = await ask({ op: 'read', name, offset, length: Math.min(READ_AT_ONCE, end - offset) });
    parts.push(bytes as Uint8Array<ArrayBuffer>);
  }
  return new Blob(parts);
}

/** Sends the bytes from `start` up to `end` by PUT. Resolves with the status of the answer. */
export async function sendStored(
  url: string,
  name: string,
  [start, end]: [number, number],
  { headers = {}, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  const piece = await pieceOf(name, start, end);
  return new Promise((resolve, reject) => {
    if (signal?.aborted) return reject(new DOMException('stopped', 'AbortError'));
    // Only this older kind of request tells how much has been sent.
    const request = new XMLHttpRequest();
    request.open('PUT', url);
    for (const [header, value] of Object.entries(headers)) request.setRequestHeader(header, value);
    request.upload.onprogress = ({ loaded }) => onProgress?.(loaded);
    request.onload = () => resolve(request.status);
    request.onerror = () => reject(new TypeError('Network request failed'));
    request.onabort = () => reject(new DOMException('stopped', 'AbortError'));
    signal?.addEventListener('abort', () => request.abort());
    request.send(piece);
  });
}
