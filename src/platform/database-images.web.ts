import { deleteRecord, listRecordNames, readRecord, writeRecord } from './indexed-db';

export async function readDatabaseImage(name: string): Promise<Uint8Array | null> {
  return (await readRecord<Uint8Array>('database-images', name)) ?? null;
}

export function writeDatabaseImage(name: string, image: Uint8Array): Promise<void> {
  return writeRecord('database-images', name, image);
}

export function deleteDatabaseImage(name: string): Promise<void> {
  return deleteRecord('database-images', name);
}

export async function listDatabaseImages(): Promise<string[]> {
  return (await listRecordNames('database-images')).map(String);
}
