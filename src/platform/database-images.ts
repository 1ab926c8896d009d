import { deleteFile, documentPath, readBytes, writeBytes } from './files';

export function readDatabaseImage(name: string): Promise<Uint8Array | null> {
  return readBytes(documentPath(`image-${name}`));
}

export function writeDatabaseImage(name: string, image: Uint8Array): Promise<void> {
  return writeBytes(documentPath(`image-${name}`), image);
}

export function deleteDatabaseImage(name: string): Promise<void> {
  return deleteFile(documentPath(`image-${name}`));
}
