/** Tests keep their files in memory. */
const files = new Map<string, Uint8Array>();

export const filesReady: Promise<void> = Promise.resolve();

export function documentPath(name: string): string {
  return `document/${name}`;
}

export function cachePath(name: string): string {
  return `cache/${name}`;
}

export function readTextSync(path: string): string | null {
  const bytes = files.get(path);
  return bytes ? new TextDecoder().decode(bytes) : null;
}

export const readStartSync = (path: string, length: number): Uint8Array | null =>
  files.get(path)?.subarray(0, length) ?? null;

export async function readText(path: string): Promise<string | null> {
  return readTextSync(path);
}

export async function readBytes(path: string): Promise<Uint8Array | null> {
  return files.get(path) ?? null;
}

export async function writeText(path: string, text: string): Promise<void> {
  files.set(path, new TextEncoder().encode(text));
}

export async function writeBytes(path: string, bytes: Uint8Array): Promise<void> {
  files.set(path, bytes.slice());
}

export async function moveFile(from: string, to: string): Promise<void> {
  const bytes = files.get(from);
  if (!bytes) throw new Error(`no file ${from}`);
  files.set(to, bytes);
  files.delete(from);
}

export async function deleteFile(path: string): Promise<void> {
  files.delete(path);
}

export async function deleteFolder(path: string): Promise<void> {
  for (const name of listFolder(path)) files.delete(`${path}/${name}`);
}

export function fileExists(path: string): boolean {
  return files.has(path);
}

export function getFileSize(path: string): number | null {
  return files.get(path)?.length ?? null;
}

export function listFolder(path: string): string[] {
  const folder = path.endsWith('/') ? path : `${path}/`;
  return [...files.keys()].filter((name) => name.startsWith(folder)).map((name) => name.slice(folder.length));
}

export async function getFileUri(path: string): Promise<string | null> {
  return files.has(path) ? `memory:${path}` : null;
}

export const getFileUriSync = (path: string): string | null => (files.has(path) ? `memory:${path}` : null);
