/**
 * Keeps large files in the browser's own file system. Only a worker can write to a file there without copying
 * the whole file, and a file can be opened only once at a time, so the whole page shares the open files of
 * this worker.
 */
import { abortIfStalled } from './abort-stalled';
import { isStorageFull, memoryFiles, openMemoryFile, type SyncFile } from './memory-files';
import { createPeriodicYield } from './periodic-yield';
import type { WorkerResponse } from './worker-calls';

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<SyncFile>;
  move?(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
}

export type FileRequest =
  | { op: 'open' | 'close' | 'delete' | 'getFile'; name: string }
  | { op: 'read' | 'readSlice'; name: string; offset: number; length: number }
  | { op: 'write'; name: string; offset: number; bytes: Uint8Array }
  | { op: 'move'; name: string; to: string }
  | { op: 'import'; name: string; blob: Blob }
  | { op: 'addSource'; source: number; blob: Blob }
  | { op: 'readSource'; source: number; offset: number; length: number }
  | { op: 'removeSource'; source: number }
  | (TransferRequest & TransferParams)
  | { op: 'abort'; transfer: number };

export type TransferRequest = FetchRequest | SendRequest;
type FetchRequest = { op: 'fetch'; name: string; offset: number; url: string };
type SendRequest = { op: 'send'; name: string; start: number; end: number; url: string };

interface TransferParams {
  headers: Record<string, string>;
  /** The number with which the page can abort the transfer. */
  transfer: number;
}

/** Sent with every request: whether files are kept in memory, because the browser stores none. */
export interface StorageMode {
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
const openFiles = new Map<string, { file: Promise<SyncFile>; uses: number }>();
/** Files that the user has picked, and finished files of the app. */
const sources = new Map<number, Blob>();
const transfers = new Map<number, AbortController>();
let isInMemory = false;

async function resolvePath(name: string, create: boolean): Promise<[FileSystemDirectoryHandle, string]> {
  const folders = [ROOT, ...name.split('/')];
  const fileName = folders.pop()!;
  let folder = await navigator.storage.getDirectory();
  for (const folderName of folders) folder = await folder.getDirectoryHandle(folderName, { create });
  return [folder, fileName];
}

/**
 * Keeps handles referenced while they are opened: browsers never respond for a file handle that is
 * garbage-collected, and a local variable does not always prevent that.
 */
const openingHandles = new Set<FileEntry>();

async function openEntry(entry: FileEntry): Promise<SyncFile> {
  openingHandles.add(entry);
  try {
    return await entry.createSyncAccessHandle();
  } finally {
    openingHandles.delete(entry);
  }
}

async function acquire(name: string): Promise<SyncFile> {
  const openFile = openFiles.get(name);
  if (openFile) {
    openFile.uses += 1;
    return openFile.file;
  }
  const file = (async () => {
    if (isInMemory) return openMemoryFile(name);
    const [folder, fileName] = await resolvePath(name, /* create */ true);
    return openEntry((await folder.getFileHandle(fileName, { create: true })) as FileEntry);
  })();
  openFiles.set(name, { file, uses: 1 });
  file.catch(() => openFiles.delete(name));
  return file;
}

async function release(name: string) {
  const openFile = openFiles.get(name);
  if (!openFile) return;
  openFile.uses -= 1;
  if (openFile.uses > 0) return;
  openFiles.delete(name);
  const file = await openFile.file;
  file.flush();
  file.close();
}

async function withFile<T>(name: string, callback: (file: SyncFile) => T | Promise<T>): Promise<T> {
  const file = await acquire(name);
  try {
    return await callback(file);
  } finally {
    await release(name);
  }
}

function writeAt(file: SyncFile, bytes: Uint8Array, offset: number): number {
  const written = file.write(bytes, { at: offset });
  if (isStorageFull(written, bytes.length)) throw new DOMException('no room left', 'QuotaExceededError');
  // Chromium may return an error code instead of a byte count, and it is larger than any count.
  if (written > bytes.length) throw new DOMException('the browser has lost the file', 'NotFoundError');
  return written;
}

const read = (name: string, offset: number, length: number): Promise<Uint8Array> =>
  withFile(name, (file) => {
    const bytes = new Uint8Array(Math.max(0, Math.min(length, file.getSize() - offset)));
    file.read(bytes, { at: offset });
    return bytes;
  });

/** Does not open finished files, because open files cannot be moved or deleted. */
async function readSlice(name: string, offset: number, length: number): Promise<Uint8Array> {
  if (openFiles.has(name)) return read(name, offset, length);
  return new Uint8Array(await (await getSlice(name, offset, offset + length)).arrayBuffer());
}

const isSameOrInside = (name: string, folder: string) => name === folder || name.startsWith(`${folder}/`);

/** Throws if the file, or any file in the folder, is open, as browsers do. */
function assertNotOpen(name: string) {
  if ([...openFiles.keys()].some((openName) => isSameOrInside(openName, name)))
    throw new DOMException('the file is open', 'NoModificationAllowedError');
}

function getMemoryFile(name: string): Blob {
  const file = memoryFiles.get(name);
  if (!file) throw new DOMException('no such file', 'NotFoundError');
  return file;
}

function removeFromMemory(name: string) {
  assertNotOpen(name);
  for (const other of [...memoryFiles.keys()]) if (isSameOrInside(other, name)) memoryFiles.delete(other);
}

function moveInMemory(name: string, to: string) {
  assertNotOpen(name);
  memoryFiles.set(to, getMemoryFile(name));
  memoryFiles.delete(name);
}

async function remove(name: string) {
  if (isInMemory) return removeFromMemory(name);
  const [folder, fileName] = await resolvePath(name, /* create */ false);
  await folder.removeEntry(fileName, { recursive: true });
}

async function move(name: string, to: string) {
  if (isInMemory) return moveInMemory(name, to);
  const [sourceFolder, fileName] = await resolvePath(name, /* create */ false);
  const [targetFolder, targetName] = await resolvePath(to, /* create */ true);
  await targetFolder.removeEntry(targetName).catch(() => {}); // usually there is nothing yet
  const entry = (await sourceFolder.getFileHandle(fileName)) as FileEntry;
  if (entry.move) return entry.move(targetFolder, targetName);
  // Some browsers cannot move files, only copy and delete them.
  await withFile(to, async (copy) => {
    const file = await entry.getFile();
    const reader = file.stream().getReader();
    let offset = 0;
    for (;;) {
      const { done, value } = await reader.read();
      if (done) break;
      offset += writeAt(copy, value, offset);
    }
  });
  await sourceFolder.removeEntry(fileName);
}

/** Large pieces, because every read of a picked file is expensive. */
const IMPORT_CHUNK_BYTES = 8 * 1024 * 1024;

async function importBlob(name: string, blob: Blob): Promise<Result> {
  if (isInMemory) {
    memoryFiles.set(name, blob); // it exists as long as the page does
    return { size: blob.size };
  }
  return withFile(name, async (file) => {
    file.truncate(0);
    for (let offset = 0; offset < blob.size; offset += IMPORT_CHUNK_BYTES) {
      const chunk = await blob.slice(offset, offset + IMPORT_CHUNK_BYTES).arrayBuffer();
      writeAt(file, new Uint8Array(chunk), offset);
    }
    return { size: file.getSize() };
  });
}

const download = (
  id: number,
  { url, headers, name, offset }: FetchRequest & TransferParams,
  outerSignal: AbortSignal,
): Promise<Result> =>
  abortIfStalled(outerSignal, async (signal, noteData) => {
    const response = await fetch(url, { headers, signal });
    if (!response.ok || !response.body) return { status: response.status };
    return withFile(name, async (file) => {
      // A server may send the whole file although a range was requested.
      const start = response.status === 206 ? offset : 0;
      let position = start;
      file.truncate(start);
      const reader = response.body!.getReader();
      // Otherwise a fast network would block all other file access.
      const yieldPeriodically = createPeriodicYield();
      for (;;) {
        noteData();
        const { done, value } = await reader.read();
        if (done) break;
        position += writeAt(file, value, position);
        await yieldPeriodically();
        respond({ id, progress: position - start });
      }
      return { status: response.status, size: file.getSize() };
    });
  });

/** Reused for every piece: otherwise many of them would pile up before they are garbage-collected. */
let sliceBuffer = new Uint8Array(0);

/** Does not copy a finished file. One that is still being written has to be read through its open handle. */
async function getSlice(name: string, start: number, end: number): Promise<Blob> {
  if (!openFiles.has(name)) {
    if (isInMemory) return getMemoryFile(name).slice(start, end);
    const [folder, fileName] = await resolvePath(name, /* create */ false);
    return (await (await folder.getFileHandle(fileName)).getFile()).slice(start, end);
  }
  return withFile(name, (file) => {
    if (sliceBuffer.length < end - start) sliceBuffer = new Uint8Array(end - start);
    const bytes = sliceBuffer.subarray(0, end - start);
    return new Blob([bytes.subarray(0, file.read(bytes, { at: start }))]);
  });
}

async function send(
  id: number,
  { url, headers, name, start, end }: SendRequest & TransferParams,
  signal: AbortSignal,
): Promise<Result> {
  const chunk = await getSlice(name, start, end);
  signal.throwIfAborted();
  return new Promise((resolve, reject) => {
    // Only this older API reports upload progress.
    const request = new XMLHttpRequest();
    request.open('PUT', url);
    for (const [header, value] of Object.entries(headers)) request.setRequestHeader(header, value);
    request.upload.onprogress = ({ loaded }) => respond({ id, progress: loaded });
    request.onload = () => resolve({ status: request.status });
    request.onerror = () => reject(new TypeError('Network request failed'));
    request.onabort = () => reject(signal.reason);
    signal.addEventListener('abort', () => request.abort());
    request.send(chunk);
  });
}

async function withAbortSignal<T>(
  transfer: number,
  callback: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  const controller = new AbortController();
  transfers.set(transfer, controller);
  try {
    return await callback(controller.signal);
  } finally {
    transfers.delete(transfer);
  }
}

async function handleRequest(id: number, request: FileRequest): Promise<Result> {
  switch (request.op) {
    case 'open':
      return { size: (await acquire(request.name)).getSize() };
    case 'close':
      await release(request.name);
      return {};
    case 'read':
      return { bytes: await read(request.name, request.offset, request.length) };
    case 'readSlice':
      return { bytes: await readSlice(request.name, request.offset, request.length) };
    case 'write':
      return withFile(request.name, (file) => {
        writeAt(file, request.bytes, request.offset);
        return { size: file.getSize() };
      });
    case 'delete':
      await remove(request.name);
      return {};
    case 'getFile':
      return { file: getMemoryFile(request.name) };
    case 'move':
      await move(request.name, request.to);
      return {};
    case 'import':
      return importBlob(request.name, request.blob);
    case 'addSource':
      sources.set(request.source, request.blob);
      return {};
    case 'readSource': {
      const { source, offset, length } = request;
      const chunk = sources.get(source)!.slice(offset, offset + length);
      return { bytes: new Uint8Array(await chunk.arrayBuffer()) };
    }
    case 'removeSource':
      sources.delete(request.source);
      return {};
    case 'fetch':
      return withAbortSignal(request.transfer, (signal) => download(id, request, signal));
    case 'send':
      return withAbortSignal(request.transfer, (signal) => send(id, request, signal));
    case 'abort':
      transfers.get(request.transfer)?.abort();
      return {};
  }
}

function respond(message: FileResponse) {
  (self as unknown as Worker).postMessage(message, message.bytes ? [message.bytes.buffer] : []);
}

self.onmessage = ({ data }: MessageEvent<FileRequest & StorageMode & { id: number }>) => {
  ({ isInMemory } = data);
  handleRequest(data.id, data).then(
    (result) => respond({ id: data.id, ...result }),
    ({ name, message }: Error) => respond({ id: data.id, error: { name, message } }),
  );
};
