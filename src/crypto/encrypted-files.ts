import type { SourceFile } from '@/platform/stored-files-types';
import { getRecordByteRange, MEDIA_RECORD_PLAIN_BYTES } from './attachment-records';
import { base64ToBytes } from './encoding';
import { decryptRecord, encryptRecord } from './record-cipher';

/** Encrypts a file record by record. At most one record is in memory at a time. */
export async function* encryptRecords(source: SourceFile, keyB64: string) {
  const key = base64ToBytes(keyB64);
  for (let index = 0; index * MEDIA_RECORD_PLAIN_BYTES < source.size(); index++) {
    const plain = await source.read(index * MEDIA_RECORD_PLAIN_BYTES, MEDIA_RECORD_PLAIN_BYTES);
    yield encryptRecord(plain, key, index);
  }
}

/** Decrypts a file record by record. The record lengths are known before they are read. */
export async function* decryptRecords(encryptedFile: SourceFile, keyB64: string, plainSize: number) {
  const key = base64ToBytes(keyB64);
  for (let index = 0; index * MEDIA_RECORD_PLAIN_BYTES < plainSize; index++) {
    const { offset, length } = getRecordByteRange(index, plainSize);
    const record = await encryptedFile.read(offset, length);
    if (record.length < length) throw new Error('the file ends too early');
    yield decryptRecord(record, key, index);
  }
}
