import { isStorageFull, memoryFiles, openMemoryFile, type SyncFile } from './memory-files';
import { createPeriodicYield } from './periodic-yield';
import type { WorkerResponse } from './worker-calls';

/**
 * Keeps large files in the browser's own file system. Only a worker can write to a file there without copying
 * the whole file, and a file can be opened only once at a time, so the whole page shares the open files of
 * this worker.
 */

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<SyncFile>;
  move?(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
}

export type FileRequest =
  | { op: 'open' | 'close' | 'delete' | 'lookUp'; name: string }
  | { op: 'read' | 'readPiece'; name: string; offset: number; length: number }
  | { op: 'write'; name: string; offset: number; bytes: Uint8Array }
  | { op: 'move'; name: string; to: string }
  | { op: 'keep'; name: string; blob: Blob }
  | { op: 'lend'; source: number; blob: Blob }
  | { op: 'readSource'; source: number; offset: number; length: number }
  | { op: 'giveBack'; source: number }
  | (TransferRequest & TransferTerms)
  | { op: 'abort'; transfer: number };

export type TransferRequest = FetchRequest | SendRequest;
type FetchRequest = { op: 'fetch'; name: string; offset: number; url: string };
type SendRequest = { op: 'send'; name: string; start: number; end: number; url: string };

interface TransferTerms {
  headers: Record<string, string>;
  /** The number with which the page can abort the transfer. */
  transfer: number;
}

/** Sent with every request: whether files are kept in memory, because the browser stores none. */
export interface FilePlace {
  isInMemory: boolean;
}

export interface FileResponse extends WorkerResponse {
  size?: number;
  /** A finished file in memory. */
  file?: Blob;
  bytes?: Uint8Array;
  status?: number;
}
type Result = Omit<FileResponse, keyof WorkerResponse>;

const ROOT = 'kestrup-files';
const opened = new Map<string, { file: Promise<SyncFile>; uses: number }>();
/** Files that the user has picked, and finished files of the app. */
const sources = new Map<number, Blob>();
const transfers = new Map<number, AbortController>();
let isInMemory = false;

async function folderOf(name: string, create: boolean): Promise<[FileSystemDirectoryHandle, string]> {
  const steps = [ROOT, ...name.split('/')];
  const last = steps.pop()!;
  let folder = await navigator.storage.getDirectory();
  for (const step of steps) folder = await folder.getDirectoryHandle(step, { create });
  return [folder, last];
}

/**
 * Keeps handles referenced while they are opened: browsers never respond for a file handle that is
 * garbage-collected, and a local variable does not always prevent that.
 */
const opening = new Set<FileEntry>();

async function openEntry(entry: FileEntry): Promise<SyncFile> {
  opening.add(entry);
  try {
    return await entry.createSyncAccessHandle();
  } finally {
    opening.delete(entry);
  }
}

async function take(name: string): Promise<SyncFile> {
  const known = opened.get(name);
  if (known) {
    known.uses += 1;
    return known.file;
  }
  const file = (async () => {
    if (isInMemory) return openMemoryFile(name);
    const [folder, last] = await folderOf(name, true);
    return openEntry((await folder.getFileHandle(last, { create: true })) as FileEntry);
  })();
  opened.set(name, { file, uses: 1 });
  file.catch(() => opened.delete(name));
  return file;
}

async function release(name: string) {
  const known = opened.get(name);
  if (!known) return;
  known.uses -= 1;
  if (known.uses > 0) return;
  opened.delete(name);
  const file = await known.file;
  file.flush();
  file.close();
}

async function using<T>(name: string, work: (file: SyncFile) => T | Promise<T>): Promise<T> {
  const file = await take(name);
  try {
    return await work(file);
  } finally {
    await release(name);
  }
}

function put(file: SyncFile, bytes: Uint8Array, at: number): number {
  const written = file.write(bytes, { at });
  if (isStorageFull(written, bytes.length)) throw new DOMException('no room left', 'QuotaExceededError');
  if (written > bytes.length) throw new DOMException('the browser has lost the file', 'NotFoundError');
  return written;
}

const read = (name: string, offset: number, length: number): Promise<Uint8Array> =>
  using(name, (file) => {
    const bytes = new Uint8Array(Math.max(0, Math.min(length, file.getSize() - offset)));
    file.read(bytes, { at: offset });
    return bytes;
  });

/** Does not open finished files, because open files cannot be moved or deleted. */
async function readPiece(name: string, offset: number, length: number): Promise<Uint8Array> {
  if (opened.has(name)) return read(name, offset, length);
  return new Uint8Array(await (await pieceOf(name, offset, offset + length)).arrayBuffer());
}

const isOrHolds = (name: string, other: string) => other === name || other.startsWith(`${name}/`);

/** Throws if a file is open, as browsers do. */
function refuseOpen(name: string) {
  if ([...opened.keys()].some((other) => isOrHolds(name, other)))
    throw new DOMException('the file is open', 'NoModificationAllowedError');
}

function lookUp(name: string): Blob {
  const file = memoryFiles.get(name);
  if (!file) throw new DOMException('no such file', 'NotFoundError');
  return file;
}

function removeFromMemory(name: string) {
  refuseOpen(name);
  for (const other of [...memoryFiles.keys()]) if (isOrHolds(name, other)) memoryFiles.delete(other);
}

function moveInMemory(name: string, to: string) {
  refuseOpen(name);
  memoryFiles.set(to, lookUp(name));
  memoryFiles.delete(name);
}

async function remove(name: string) {
  if (isInMemory) return removeFromMemory(name);
  const [folder, last] = await folderOf(name, false);
  await folder.removeEntry(last, { recursive: true });
}

async function move(name: string, to: string) {
  if (isInMemory) return moveInMemory(name, to);
  const [from, last] = await folderOf(name, false);
  const [folder, target] = await folderOf(to, true);
  await folder.removeEntry(target).catch(() => {}); // usually there is nothing yet
  const entry = (await from.getFileHandle(last)) as FileEntry;
  if (entry.move) return entry.move(folder, target);
  await using(to, async (copy) => {
    const file = await entry.getFile();
    const reader = file.stream().getReader();
    let at = 0;
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      at += put(copy, value, at);
    }
  });
  await from.removeEntry(last);
}

/** Large pieces, because every read of a picked file is expensive. */
const KEPT_AT_ONCE = 8 * 1024 * 1024;

async function keep(name: string, blob: Blob): Promise<Result> {
  if (isInMemory) {
    memoryFiles.set(name, blob); // it exists as long as the page does
    return { size: blob.size };
  }
  return using(name, async (file) => {
    file.truncate(0);
    for (let at = 0; at < blob.size; at += KEPT_AT_ONCE) {
      const piece = await blob.slice(at, at + KEPT_AT_ONCE).arrayBuffer();
      put(file, new Uint8Array(piece), at);
    }
    return { size: file.getSize() };
  });
}

async function fetchInto(
  id: number,
  { url, headers, name, offset }: FetchRequest & TransferTerms,
  signal: AbortSignal,
): Promise<Result> {
  const response = await fetch(url, { headers, signal });
  if (!response.ok || !response.body) return { status: response.status };
  return using(name, async (file) => {
    // A server may send the whole file although a range was requested.
    let at = response.status === 206 ? offset : 0;
    const begun = at;
    file.truncate(at);
    const reader = response.body!.getReader();
    const pause = createPeriodicYield(); // otherwise a fast network would block all other file access
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      at += put(file, value, at);
      await pause();
      answer({ id, progress: at - begun });
    }
    return { status: response.status, size: file.getSize() };
  });
}

/** Reused for every piece: otherwise many of them would pile up before they are garbage-collected. */
let scratch = new Uint8Array(0);

/** Does not copy a finished file. One that is still being written has to be read through its open handle. */
async function pieceOf(name: string, start: number, end: number): Promise<Blob> {
  if (!opened.has(name)) {
    if (isInMemory) return lookUp(name).slice(start, end);
    const [folder, last] = await folderOf(name, false);
    return (await (await folder.getFileHandle(last)).getFile()).slice(start, end);
  }
  return using(name, (file) => {
    if (scratch.length < end - start) scratch = new Uint8Array(end - start);
    const bytes = scratch.subarray(0, end - start);
    return new Blob([bytes.subarray(0, file.read(bytes, { at: start }))]);
  });
}

async function send(
  id: number,
  { url, headers, name, start, end }: SendRequest & TransferTerms,
  signal: AbortSignal,
): Promise<Result> {
  const piece = await pieceOf(name, start, end);
  signal.throwIfAborted();
  return new Promise((resolve, reject) => {
    // Only this older API reports upload progress.
    const request = new XMLHttpRequest();
    request.open('PUT', url);
    for (const [header, value] of Object.entries(headers)) request.setRequestHeader(header, value);
    request.upload.onprogress = ({ loaded }) => answer({ id, progress: loaded });
    request.onload = () => resolve({ status: request.status });
    request.onerror = () => reject(new TypeError('Network request failed'));
    request.onabort = () => reject(signal.reason);
    signal.addEventListener('abort', () => request.abort());
    request.send(piece);
  });
}

async function transferring<T>(number: number, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const abort = new AbortController();
  transfers.set(number, abort);
  try {
    return await work(abort.signal);
  } finally {
    transfers.delete(number);
  }
}

async function serve(id: number, request: FileRequest): Promise<Result> {
  switch (request.op) {
    case 'open':
      return { size: (await take(request.name)).getSize() };
    case 'close':
      await release(request.name);
      return {};
    case 'read':
      return { bytes: await read(request.name, request.offset, request.length) };
    case 'readPiece':
      return { bytes: await readPiece(request.name, request.offset, request.length) };
    case 'write':
      return using(request.name, (file) => {
        put(file, request.bytes, request.offset);
        return { size: file.getSize() };
      });
    case 'delete':
      await remove(request.name);
      return {};
    case 'lookUp':
      return { file: lookUp(request.name) };
    case 'move':
      await move(request.name, request.to);
      return {};
    case 'keep':
      return keep(request.name, request.blob);
    case 'lend':
      sources.set(request.source, request.blob);
      return {};
    case 'readSource': {
      const { source, offset, length } = request;
      const piece = sources.get(source)!.slice(offset, offset + length);
      return { bytes: new Uint8Array(await piece.arrayBuffer()) };
    }
    case 'giveBack':
      sources.delete(request.source);
      return {};
    case 'fetch':
      return transferring(request.transfer, (signal) => fetchInto(id, request, signal));
    case 'send':
      return transferring(request.transfer, (signal) => send(id, request, signal));
    case 'abort':
      transfers.get(request.transfer)?.abort();
      return {};
  }
}

function answer(message: FileResponse) {
  (self as unknown as Worker).postMessage(message, message.bytes ? [message.bytes.buffer] : []);
}

self.onmessage = ({ data }: MessageEvent<FileRequest & FilePlace & { id: number }>) => {
  ({ isInMemory } = data);
  serve(data.id, data).then(
    (result) => answer({ id: data.id, ...result }),
    ({ name, message }: Error) => answer({ id: data.id, error: { name, message } }),
  );
};
