import { Directory, DownloadTask, File, FileMode, Paths, UploadTask } from 'expo-file-system';
import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';

const COPY_AT_ONCE = 4 * 1024 * 1024;

const fileOf = (name: string) => new File(Paths.cache, ...name.split('/'));

export const storedFilesReady: Promise<void> = Promise.resolve();

const described = (name: string, file: File): StoredFile => ({
  name,
  size: file.size ?? 0,
  changedAt: file.modificationTime ?? 0,
});

export function findStored(name: string): StoredFile | null {
  const file = fileOf(name);
  return file.exists ? described(name, file) : null;
}

/** Of a folder and those in it. */
export function listStored(folder: string): StoredFile[] {
  const directory = new Directory(Paths.cache, ...folder.split('/'));
  if (!directory.exists) return [];
  return directory.list().flatMap((entry) => {
    const name = `${folder}/${entry.name}`;
    return entry instanceof File ? described(name, entry) : listStored(name);
  });
}

/** Of the app's whole cache, those that lie in no folder. */
export const listLooseFiles = (): StoredFile[] =>
  new Directory(Paths.cache)
    .list()
    .flatMap((entry) => (entry instanceof File ? described(entry.name, entry) : []));

export async function openStored(name: string): Promise<OpenFile> {
  const file = fileOf(name);
  if (!file.exists) file.create({ intermediates: true });
  return handleOf(file, FileMode.ReadWrite);
}

/** A piece of a file that is there already, also while it grows. Fewer bytes at its end. */
export async function readStored(name: string, offset: number, length: number): Promise<Uint8Array> {
  const file = handleOf(fileOf(name), FileMode.ReadOnly);
  try {
    return await file.read(offset, length);
  } finally {
    await file.close();
  }
}

function handleOf(file: File, mode: FileMode): OpenFile {
  const handle = file.open(mode);
  // Place and work go together: a second piece of work must not move the place in between.
  let last: Promise<unknown> = Promise.resolve();
  const inTurn = <T>(work: () => Promise<T>): Promise<T> => {
    const run = last.then(work);
    last = run.catch(() => {});
    return run;
  };
  return {
    size: () => handle.size ?? 0,
    read: (offset, length) =>
      inTurn(() => {
        handle.offset = offset;
        return handle.readBytes(length);
      }),
    write: (offset, bytes) =>
      inTurn(() => {
        handle.offset = offset;
        return handle.writeBytes(bytes);
      }),
    close: () => inTurn(async () => handle.close()),
  };
}

/** A file or a whole folder; nothing when there is none. */
export async function deleteStored(name: string): Promise<void> {
  const file = fileOf(name);
  if (file.exists) return file.delete();
  const directory = new Directory(Paths.cache, ...name.split('/'));
  if (directory.exists) directory.delete();
}

/** Takes the place of what is there. */
export async function moveStored(name: string, to: string): Promise<void> {
  const target = fileOf(to);
  if (!target.parentDirectory.exists) target.parentDirectory.create({ intermediates: true });
  await fileOf(name).move(target, { overwrite: true });
}

/** At once. */
export function knownAddress(name: string): string | null {
  const file = fileOf(name);
  return file.exists ? file.uri : null;
}

/** For images and players; null when there is no such file. */
export const storedAddress = async (name: string): Promise<string | null> => knownAddress(name);

/** For `openSource`, as long as the file lies there. */
export const lastingAddress = (name: string): string => fileOf(name).uri;

/** What somebody picked or recorded; null when its address leads nowhere any more. */
export async function openSource(uri: string): Promise<SourceFile | null> {
  const file = new File(uri);
  return file.exists ? handleOf(file, FileMode.ReadOnly) : null;
}

/** Keeps a picked file on the device. */
export async function keepSource(uri: string, name: string): Promise<void> {
  const source = new File(uri);
  if (!source.exists) throw new Error('Source file not found');
  const target = fileOf(name);
  if (!target.parentDirectory.exists) target.parentDirectory.create({ intermediates: true });
  await source.copy(target, { overwrite: true });
}

async function copyPiece(from: string, [start, end]: [number, number], to: string, offset: number) {
  const [source, target] = await Promise.all([openStored(from), openStored(to)]);
  try {
    for (let at = start; at < end; at += COPY_AT_ONCE) {
      const bytes = await source.read(at, Math.min(COPY_AT_ONCE, end - at));
      await target.write(offset + at - start, bytes);
    }
  } finally {
    await Promise.all([source.close(), target.close()]);
  }
}

/** Downloads into a file from `offset` on. Resolves with the status of the answer. */
export async function fetchInto(
  url: string,
  name: string,
  offset: number,
  { headers, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  // The phone's own download writes whole files only: a rest is fetched beside the file and joined to it.
  const target = offset > 0 ? `${name}.tail` : name;
  await deleteStored(target);
  const file = fileOf(target);
  if (!file.parentDirectory.exists) file.parentDirectory.create({ intermediates: true });
  const task = new DownloadTask(url, file, {
    headers,
    signal,
    sessionType: 'foreground',
    onProgress: ({ bytesWritten }) => onProgress?.(bytesWritten),
  });
  if (!(await task.downloadAsync())) throw new Error('stream download paused');
  if (offset === 0) return 200;
  await copyPiece(target, [0, findStored(target)?.size ?? 0], name, offset);
  await deleteStored(target);
  return 206;
}

/** Sends the bytes from `start` up to `end` by PUT. Resolves with the status of the answer. */
export async function sendStored(
  url: string,
  name: string,
  [start, end]: [number, number],
  { headers, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  const isWhole = start === 0 && end === findStored(name)?.size;
  const piece = isWhole ? name : `${name}.${start}.slice`;
  try {
    if (!isWhole) {
      await deleteStored(piece);
      await copyPiece(name, [start, end], piece, 0);
    }
    const task = new UploadTask(fileOf(piece), url, {
      httpMethod: 'PUT',
      headers,
      signal,
      sessionType: 'foreground',
      onProgress: ({ bytesSent }) => onProgress?.(bytesSent),
    });
    return (await task.uploadAsync()).status;
  } finally {
    if (!isWhole) await deleteStored(piece);
  }
}
