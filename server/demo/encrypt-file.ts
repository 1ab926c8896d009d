/**
 * Encrypts files as clients expect them: records of 1 MiB, each with its length, its number as nonce, and the
 * encrypted bytes. An empty file has no records. All files use the same nonces, so never reuse a key.
 */
import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';

export const RECORD_BYTES = 1024 * 1024;

/** `firstRecord` is the number of the first record if `content` is part of a larger file. */
export function encryptFile(content: Uint8Array, key: Uint8Array, firstRecord = 0) {
  const records: Uint8Array[] = [];
  for (let start = 0; start < content.length; start += RECORD_BYTES) {
    const nonce = Buffer.alloc(24);
    nonce.writeBigUInt64BE(BigInt(firstRecord + start / RECORD_BYTES), 16);
    const encrypted = xchacha20poly1305(key, nonce).encrypt(content.subarray(start, start + RECORD_BYTES));
    const length = Buffer.alloc(4);
    length.writeUInt32BE(encrypted.length);
    records.push(length, nonce, encrypted);
  }
  return Buffer.concat(records);
}
