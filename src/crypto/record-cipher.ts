import { yieldToRender } from '@/platform/yield-to-render';
import { decryptCipherRecord, encryptCipherRecord } from './attachment-records';

/** Phones encrypt on the thread that renders. After each record, it gets this much time to render. */
const RENDER_PAUSE_MS = 24;

/** Encrypts a record. The buffer of `plain` may be unusable afterwards. */
export async function encryptRecord(plain: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> {
  const record = encryptCipherRecord(plain, key, index);
  await yieldToRender(RENDER_PAUSE_MS);
  return record;
}

/** Decrypts a record. The buffer of `record` may be unusable afterwards. */
export const decryptRecord = async (
  record: Uint8Array,
  key: Uint8Array,
  index: number,
): Promise<Uint8Array> => decryptCipherRecord(record, key, index);

/** Returns the SHA-256 of a piece of a file, whose buffer may be unusable afterwards. */
export { sha256 as digestPiece } from '@/platform/sha256';
