import type { OpenFile, SourceFile, StoredFile, TransferOptions } from './stored-files-types';

/** Tests keep their files in memory. */
const files = new Map<string, { bytes: Uint8Array; changedAt: number }>();
const sources = new Map<string, Uint8Array>();

export const storedFilesReady: Promise<void> = Promise.resolve();

/** Only browsers may be unable to store files. */
export const areFilesInMemory = () => false;

export function findStoredFile(name: string): StoredFile | null {
  const file = files.get(name);
  return file ? { name, size: file.bytes.length, changedAt: file.changedAt } : null;
}

export function listStoredFiles(folder: string): StoredFile[] {
  return [...files.keys()]
    .filter((name) => name.startsWith(`${folder}/`))
    .map((name) => findStoredFile(name)!);
}

const put = (name: string, bytes: Uint8Array) => files.set(name, { bytes, changedAt: Date.now() });

export const listLooseFiles = (): StoredFile[] =>
  [...files.keys()].filter((name) => !name.includes('/')).map((name) => findStoredFile(name)!);

export const listLeftoverCopies = (): StoredFile[] => [];
export const isLeftoverCopy = (_uri: string): boolean => false;

export async function openStoredFile(name: string): Promise<OpenFile> {
  if (!files.has(name)) put(name, new Uint8Array());
  const bytes = () => files.get(name)?.bytes ?? new Uint8Array();
  return {
    size: () => bytes().length,
    read: async (offset, length) => bytes().slice(offset, offset + length),
    async write(offset, added) {
      const current = bytes();
      const grown = new Uint8Array(Math.max(current.length, offset + added.length));
      grown.set(current);
      grown.set(added, offset);
      put(name, grown);
    },
    async close() {},
  };
}

export async function readStoredFile(name: string, offset: number, length: number): Promise<Uint8Array> {
  const file = files.get(name);
  if (!file) throw new Error(`no file ${name}`);
  return file.bytes.slice(offset, offset + length);
}

export async function deleteStoredFile(name: string): Promise<void> {
  for (const other of [...files.keys()]) {
    if (other === name || other.startsWith(`${name}/`)) files.delete(other);
  }
}

export async function moveStoredFile(name: string, to: string): Promise<void> {
  const file = files.get(name);
  if (!file) throw new Error(`no file ${name}`);
  files.delete(name);
  put(to, file.bytes);
}

export const getStoredFileUriSync = (name: string): string | null =>
  files.has(name) ? `memory:${name}` : null;
export const getStoredFileUri = async (name: string): Promise<string | null> => getStoredFileUriSync(name);

export const getPersistentFileUri = (name: string): string => `stored:${name}`;

/** Adds a file as if it had been picked. */
export function addSourceForTest(uri: string, bytes: Uint8Array) {
  sources.set(uri, bytes);
}

const getSourceBytes = (uri: string) =>
  sources.get(uri) ?? files.get(uri.replace(/^(?:memory|stored):/, ''))?.bytes;

export async function openSource(uri: string): Promise<SourceFile | null> {
  const bytes = getSourceBytes(uri);
  if (!bytes) return null;
  return {
    size: () => bytes.length,
    read: async (offset, length) => bytes.slice(offset, offset + length),
    async close() {},
  };
}

export async function importFile(uri: string, name: string): Promise<void> {
  const bytes = getSourceBytes(uri);
  if (!bytes) throw new Error('Source file not found');
  put(name, bytes);
}

export async function downloadStoredFile(
  url: string,
  name: string,
  offset: number,
  { headers, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  const response = await fetch(url, { headers, signal });
  if (!response.ok || !response.body) return response.status;
  const file = await openStoredFile(name);
  const start = response.status === 206 ? offset : 0;
  let position = start;
  put(name, (files.get(name)?.bytes ?? new Uint8Array()).slice(0, start));
  for await (const bytes of response.body as unknown as AsyncIterable<Uint8Array>) {
    await file.write(position, bytes);
    position += bytes.length;
    onProgress?.(position - start);
  }
  return response.status;
}

export async function uploadStoredFile(
  url: string,
  name: string,
  [start, end]: [number, number],
  { headers, onProgress, signal }: TransferOptions = {},
): Promise<number> {
  const body = (files.get(name)?.bytes ?? new Uint8Array()).slice(start, end);
  const { status } = await fetch(url, { method: 'PUT', headers, body, signal });
  onProgress?.(body.length);
  return status;
}
