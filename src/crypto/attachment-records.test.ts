import { expect, test } from 'vitest';
import {
  ciphertextSize,
  counterNonce,
  decryptCipherRecord,
  encryptCipherRecord,
  generateFileKeyB64,
  getRecordByteRange,
  MEDIA_RECORD_PLAIN_BYTES,
} from './attachment-records';
import { base64ToBytes, bytesToHex, joinBytes } from './encoding';
import { decryptRecords } from './encrypted-files';

test.each([
  [0, 0],
  [1, 45],
  [1_048_576, 1_048_620],
  [1_048_577, 1_048_665],
])('%d bytes become %d when encrypted', (plain, encrypted) => {
  expect(ciphertextSize(plain)).toBe(encrypted);
});

test('a file is decrypted record by record, and altered or reordered records are rejected', async () => {
  const keyB64 = await generateFileKeyB64();
  const key = base64ToBytes(keyB64);
  const plain = Uint8Array.from({ length: 2 * MEDIA_RECORD_PLAIN_BYTES + 5 }, (_, index) => index % 251);
  const records = [0, 1, 2].map((index) =>
    encryptCipherRecord(
      plain.slice(index * MEDIA_RECORD_PLAIN_BYTES, (index + 1) * MEDIA_RECORD_PLAIN_BYTES),
      key,
      index,
    ),
  );
  expect(bytesToHex(records[0]!.subarray(0, 4))).toBe('00100010');
  expect(bytesToHex(counterNonce(1))).toBe(`${'0'.repeat(47)}1`);

  const decrypt = async (encrypted: Uint8Array) => {
    const file = {
      size: () => encrypted.length,
      read: async (offset: number, length: number) => encrypted.slice(offset, offset + length),
      close: async () => {},
    };
    const parts: Uint8Array[] = [];
    for await (const part of decryptRecords(file, keyB64, plain.length)) parts.push(part);
    return joinBytes(...parts);
  };
  expect((await decrypt(joinBytes(...records))).every((byte, index) => byte === plain[index])).toBe(true);
  await expect(decrypt(joinBytes(records[1]!, records[0]!, records[2]!))).rejects.toThrow('another position');
  await expect(decrypt(joinBytes(records[0]!, records[1]!))).rejects.toThrow('ends too early');

  const { offset, length } = getRecordByteRange(2, plain.length);
  const last = joinBytes(...records).slice(offset, offset + length);
  expect(decryptCipherRecord(last, keyB64)).toEqual(plain.slice(-5));
  last[30]! ^= 1;
  expect(() => decryptCipherRecord(last, keyB64)).toThrow();
});
