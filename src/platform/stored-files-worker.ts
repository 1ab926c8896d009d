import type { WorkerAnswer } from './worker-calls';

/**
 * Keeps large files in the browser's own file system. Only a worker may write into a file there without copying it
 * whole, and only one at a time: everybody in the page shares its open files.
 */

interface SyncFile {
  read(bytes: Uint8Array, at: { at: number }): number;
  write(bytes: Uint8Array, at: { at: number }): number;
  getSize(): number;
  truncate(size: number): void;
  flush(): void;
  close(): void;
}

interface FileEntry extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<SyncFile>;
  move?(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
}

export type FileRequest =
  | { op: 'open' | 'close' | 'delete'; name: string }
  | { op: 'read'; name: string; offset: number; length: number }
  | { op: 'write'; name: string; offset: number; bytes: Uint8Array }
  | { op: 'move'; name: string; to: string }
  | { op: 'fetch'; name: string; offset: number; url: string; headers: Record<string, string>; stop: number }
  | { op: 'abort'; stop: number };

export interface FileAnswer extends WorkerAnswer {
  size?: number;
  bytes?: Uint8Array;
  status?: number;
}
type Result = Omit<FileAnswer, keyof WorkerAnswer>;

const ROOT = 'kestrup-files';
const opened = new Map<string, { file: Promise<SyncFile>; uses: number }>();
/** By the number under which the page may stop them. */
const fetches = new Map<number, AbortController>();

async function folderOf(name: string, create: boolean): Promise<[FileSystemDirectoryHandle, string]> {
  const steps = [ROOT, ...name.split('/')];
  const last = steps.pop()!;
  let folder = await navigator.storage.getDirectory();
  for (const step of steps) folder = await folder.getDirectoryHandle(step, { create });
  return [folder, last];
}

async function take(name: string): Promise<SyncFile> {
  const known = opened.get(name);
  if (known) {
    known.uses += 1;
    return known.file;
  }
  const file = (async () => {
    const [folder, last] = await folderOf(name, true);
    return ((await folder.getFileHandle(last, { create: true })) as FileEntry).createSyncAccessHandle();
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
  if (written < bytes.length) throw new DOMException('no room left', 'QuotaExceededError');
  return written;
}

async function remove(name: string) {
  const [folder, last] = await folderOf(name, false);
  await folder.removeEntry(last, { recursive: true });
}

async function move(name: string, to: string) {
  const [from, last] = await folderOf(name, false);
  const [folder, target] = await folderOf(to, true);
  await folder.removeEntry(target).catch(() => {}); // most often there is nothing yet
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

async function fetchInto(id: number, request: Extract<FileRequest, { op: 'fetch' }>): Promise<Result> {
  const abort = new AbortController();
  fetches.set(request.stop, abort);
  try {
    const response = await fetch(request.url, { headers: request.headers, signal: abort.signal });
    if (!response.ok || !response.body) return { status: response.status };
    return await using(request.name, async (file) => {
      // A server that sends the whole file although a piece was asked for.
      let at = response.status === 206 ? request.offset : 0;
      const begun = at;
      file.truncate(at);
      const reader = response.body!.getReader();
      for (;;) {
        const { done, value } = await reader.read();
        if (done) break;
        at += put(file, value, at);
        answer({ id, progress: at - begun });
      }
      return { status: response.status, size: file.getSize() };
    });
  } finally {
    fetches.delete(request.stop);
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
      return using(request.name, (file) => {
        const bytes = new Uint8Array(Math.max(0, Math.min(request.length, file.getSize() - request.offset)));
        file.read(bytes, { at: request.offset });
        return { bytes };
      });
    case 'write':
      return using(request.name, (file) => {
        put(file, request.bytes, request.offset);
        return { size: file.getSize() };
      });
    case 'delete':
      await remove(request.name);
      return {};
    case 'move':
      await move(request.name, request.to);
      return {};
    case 'fetch':
      return fetchInto(id, request);
    case 'abort':
      fetches.get(request.stop)?.abort();
      return {};
  }
}

function answer(message: FileAnswer) {
  (self as unknown as Worker).postMessage(message, message.bytes ? [message.bytes.buffer] : []);
}

self.onmessage = ({ data }: MessageEvent<FileRequest & { id: number }>) => {
  serve(data.id, data).then(
    (result) => answer({ id: data.id, ...result }),
    ({ name, message }: Error) => answer({ id: data.id, error: { name, message } }),
  );
};
