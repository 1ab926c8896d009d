import { expect, test } from 'vitest';
import { encryptFile } from './encrypt-file.ts';

const KEY = Uint8Array.from({ length: 32 }, (_, index) => index);
/** Returns a record in hexadecimal: length, nonce, encrypted bytes. */
const createRecord = (encrypted: string, number: string) => `00000013${'00'.repeat(23)}${number}${encrypted}`;

test('a file is encrypted record by record, with the record number as nonce', () => {
  const first = createRecord('f464eff38558fe6c891c797d3f4d8e12629267', '00');
  expect(encryptFile(Buffer.from('abc'), KEY).toString('hex')).toBe(first);
  const long = encryptFile(Buffer.concat([Buffer.alloc(1_048_576), Buffer.from('abc')]), KEY);
  expect(long.subarray(0, 4).toString('hex')).toBe('00100010');
  const firstRecordBytes = 4 + 24 + 1_048_576 + 16; // the last 16 authenticate the content
  expect(long.subarray(firstRecordBytes).toString('hex')).toBe(
    createRecord('2416be8e74e70a9a4beb5603716250e38c30cf', '01'),
  );
  expect(encryptFile(Buffer.alloc(0), KEY)).toHaveLength(0);
});
