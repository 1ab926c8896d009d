import { randomBytes } from '@/platform/random';
import { aeadOpen, aeadSeal } from './aead';
import { base64ToBytes, bytesToBase64, joinBytes } from './encoding';

/*
 * A file is transferred and stored as records. Each one is encrypted on its own, so it can be fetched and
 * decrypted on its own. All devices read this format.
 *
 *   length of the encrypted part (4 bytes, big-endian) | nonce (24 bytes) | ciphertext and tag
 */
export const MEDIA_RECORD_PLAIN_BYTES = 1_048_576;
export const MEDIA_RECORD_OVERHEAD_BYTES = 44;
const LENGTH_BYTES = 4;
const NONCE_BYTES = 24;
/** The last 8 bytes of a nonce are the record's index. */
const COUNTER_OFFSET = 16;
const CIPHERTEXT_OFFSET = LENGTH_BYTES + NONCE_BYTES;
const FULL_RECORD_BYTES = MEDIA_RECORD_PLAIN_BYTES + MEDIA_RECORD_OVERHEAD_BYTES;

export function ciphertextSize(plainSize: number): number {
  if (plainSize <= 0) return 0;
  return plainSize + Math.ceil(plainSize / MEDIA_RECORD_PLAIN_BYTES) * MEDIA_RECORD_OVERHEAD_BYTES;
}

/** Returns the byte range of record `index` in the encrypted file. */
export function getRecordByteRange(index: number, plainSize: number): { offset: number; length: number } {
  const plain = Math.min(MEDIA_RECORD_PLAIN_BYTES, plainSize - index * MEDIA_RECORD_PLAIN_BYTES);
  return { offset: index * FULL_RECORD_BYTES, length: plain + MEDIA_RECORD_OVERHEAD_BYTES };
}

export async function generateFileKeyB64(): Promise<string> {
  return bytesToBase64(randomBytes(32));
}

/** Nonces never repeat, because each key encrypts only one file. The same file gives the same bytes again. */
export function counterNonce(index: number): Uint8Array {
  const nonce = new Uint8Array(NONCE_BYTES);
  new DataView(nonce.buffer).setBigUint64(COUNTER_OFFSET, BigInt(index));
  return nonce;
}

export function encryptCipherRecord(plain: Uint8Array, key: Uint8Array, index: number): Uint8Array {
  const nonce = counterNonce(index);
  const ciphertext = aeadSeal(key, nonce, plain);
  const length = new Uint8Array(LENGTH_BYTES);
  new DataView(length.buffer).setUint32(0, ciphertext.length);
  return joinBytes(length, nonce, ciphertext);
}

/** Earlier versions wrote random nonces. A counter that does not match means that records were reordered. */
function checkNonce(nonce: Uint8Array, index: number) {
  const isRandom = nonce.subarray(0, COUNTER_OFFSET).some((byte) => byte !== 0);
  if (isRandom) return;
  if (new DataView(nonce.buffer, nonce.byteOffset).getBigUint64(COUNTER_OFFSET) !== BigInt(index)) {
    throw new Error('the record belongs to another position in the file');
  }
}

/** Decrypts one whole record. Throws if it was altered. Pass `index` if the position is known. */
export function decryptCipherRecord(
  record: Uint8Array,
  key: string | Uint8Array,
  index?: number,
): Uint8Array {
  const ciphertextLength = new DataView(record.buffer, record.byteOffset).getUint32(0);
  if (ciphertextLength !== record.length - CIPHERTEXT_OFFSET)
    throw new Error('the record does not have the declared length');
  const nonce = record.subarray(LENGTH_BYTES, CIPHERTEXT_OFFSET);
  if (index !== undefined) checkNonce(nonce, index);
  return aeadOpen(
    typeof key === 'string' ? base64ToBytes(key) : key,
    nonce,
    record.subarray(CIPHERTEXT_OFFSET),
  );
}
