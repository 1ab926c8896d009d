import { Directory, File, FileMode, Paths } from 'expo-file-system';

/** A path is the URI of a file in one of the app's two folders. */
export function documentPath(name: string): string {
  return new File(Paths.document, name).uri;
}

export function cachePath(name: string): string {
  return new File(Paths.cache, name).uri;
}

/** Resolves when names and sizes are known. On phones they always are. */
export const filesReady: Promise<void> = Promise.resolve();

export async function readText(path: string): Promise<string | null> {
  const file = new File(path);
  return file.exists ? file.text() : null;
}

/** Reads synchronously. Always null in browsers. */
export function readTextSync(path: string): string | null {
  const file = new File(path);
  return file.exists ? file.textSync() : null;
}

/** Reads the first bytes of a cached file synchronously. Null for all other files, and always in browsers. */
export function readStartSync(uri: string, length: number): Uint8Array | null {
  const cacheFolder = cachePath('-').slice(0, -1); // with a slash at the end
  if (!uri.startsWith(cacheFolder)) return null;
  try {
    const handle = new File(uri).open(FileMode.ReadOnly);
    try {
      return handle.readBytesSync(length);
    } finally {
      handle.close();
    }
  } catch {
    return null; // it was cleared from the cache
  }
}

export async function readBytes(path: string): Promise<Uint8Array | null> {
  const file = new File(path);
  return file.exists ? file.bytes() : null;
}

export function writeText(path: string, text: string): Promise<void> {
  return write(path, text);
}

export function writeBytes(path: string, bytes: Uint8Array): Promise<void> {
  return write(path, bytes);
}

async function write(path: string, content: string | Uint8Array): Promise<void> {
  const file = new File(path);
  if (!file.exists) file.create({ intermediates: true });
  await file.write(content);
}

/** Replaces an existing file. */
export async function moveFile(from: string, to: string): Promise<void> {
  await new File(from).move(new File(to), { overwrite: true });
}

export async function deleteFile(path: string): Promise<void> {
  const file = new File(path);
  if (file.exists) file.delete();
}

/** Deletes the folder with all its contents. */
export async function deleteFolder(path: string): Promise<void> {
  const folder = new Directory(path);
  if (folder.exists) folder.delete();
}

export function fileExists(path: string): boolean {
  return new File(path).exists;
}

export function getFileSize(path: string): number | null {
  const file = new File(path);
  return file.exists ? file.size : null;
}

/** Returns the names of the files in a folder, or none if the folder does not exist. */
export function listFolder(path: string): string[] {
  const folder = new Directory(path);
  return folder.exists ? folder.list().map((entry) => entry.name) : [];
}

/** Returns a URI that images and players can open. */
export async function getFileUri(path: string): Promise<string | null> {
  return fileExists(path) ? path : null;
}

/** Returns the URI synchronously, if it is known. */
export const getFileUriSync = (path: string): string | null => (fileExists(path) ? path : null);
