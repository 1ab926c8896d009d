import { deleteRecord, readRecord, readRecords, writeRecord } from './indexed-db';

/** Files are records in the browser's database. A path is the name of a record. */
export function documentPath(name: string): string {
  return `document/${name}`;
}

export function cachePath(name: string): string {
  return `cache/${name}`;
}

const sizes = new Map<string, number>();
const urls = new Map<string, string>();

/** Resolves when names and sizes are known, which can be read synchronously afterwards. */
export const filesReady: Promise<void> = readRecords<Blob>('files')
  .then((files) => {
    for (const [path, file] of files) sizes.set(path, file.size);
  })
  .catch(() => {}); // without storage, the app runs without files

export async function readText(path: string): Promise<string | null> {
  return (await readRecord<Blob>('files', path))?.text() ?? null;
}

// Browsers can only read the records asynchronously.
export const readTextSync = (_path: string): string | null => null;
export const readStartSync = (_uri: string, _length: number): Uint8Array | null => null;

export async function readBytes(path: string): Promise<Uint8Array | null> {
  const file = await readRecord<Blob>('files', path);
  return file ? new Uint8Array(await file.arrayBuffer()) : null;
}

export function writeText(path: string, text: string): Promise<void> {
  return write(path, new Blob([text]));
}

export function writeBytes(path: string, bytes: Uint8Array): Promise<void> {
  return write(path, new Blob([bytes as Uint8Array<ArrayBuffer>]));
}

async function write(path: string, file: Blob): Promise<void> {
  await writeRecord('files', path, file);
  revokeUrl(path);
  sizes.set(path, file.size);
}

/** Replaces an existing file. */
export async function moveFile(from: string, to: string): Promise<void> {
  const file = await readRecord<Blob>('files', from);
  if (!file) throw new Error(`no file ${from}`);
  await write(to, file);
  await deleteFile(from);
}

export async function deleteFile(path: string): Promise<void> {
  await deleteRecord('files', path);
  revokeUrl(path);
  sizes.delete(path);
}

/** Deletes the folder with all its contents. */
export async function deleteFolder(path: string): Promise<void> {
  await Promise.all(listFolder(path).map((name) => deleteFile(`${path}/${name}`)));
}

export function fileExists(path: string): boolean {
  return sizes.has(path);
}

export function getFileSize(path: string): number | null {
  return sizes.get(path) ?? null;
}

/** Returns the names of the files in a folder, or none if the folder does not exist. */
export function listFolder(path: string): string[] {
  const folder = path.endsWith('/') ? path : `${path}/`;
  return [...sizes.keys()].filter((name) => name.startsWith(folder)).map((name) => name.slice(folder.length));
}

/** Returns a URI that images and players can open. It is valid until the file is overwritten or deleted. */
export async function getFileUri(path: string): Promise<string | null> {
  const cached = urls.get(path);
  if (cached) return cached;
  const file = await readRecord<Blob>('files', path);
  if (!file) return null;
  const url = URL.createObjectURL(file);
  urls.set(path, url);
  return url;
}

export const getFileUriSync = (path: string): string | null => urls.get(path) ?? null;

function revokeUrl(path: string) {
  const url = urls.get(path);
  if (url) URL.revokeObjectURL(url);
  urls.delete(path);
}
