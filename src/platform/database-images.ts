import { deleteFile, documentPath, listFolder, readBytes, writeBytes } from './files';

const PREFIX = 'image-';

export function readDatabaseImage(name: string): Promise<Uint8Array | null> {
  return readBytes(documentPath(PREFIX + name));
}

export function writeDatabaseImage(name: string, image: Uint8Array): Promise<void> {
  return writeBytes(documentPath(PREFIX + name), image);
}

export function deleteDatabaseImage(name: string): Promise<void> {
  return deleteFile(documentPath(PREFIX + name));
}

export async function listDatabaseImages(): Promise<string[]> {
  const names = listFolder(documentPath(PREFIX).slice(0, -PREFIX.length));
  return names.filter((name) => name.startsWith(PREFIX)).map((name) => name.slice(PREFIX.length));
}
