import { letDraw } from '@/platform/let-draw';
import { decryptCipherRecord, encryptCipherRecord } from './attachment-records';

/** A phone seals on the thread that draws, which gets its turn after each record. */
const DRAWING_TURN_MS = 24;

/** Seals a record; its plain bytes may be gone afterwards. */
export async function sealRecord(plain: Uint8Array, index: number, key: Uint8Array): Promise<Uint8Array> {
  const record = encryptCipherRecord(plain, index, key);
  await letDraw(DRAWING_TURN_MS);
  return record;
}

/** Opens a record; its sealed bytes may be gone afterwards. */
export const openRecord = async (record: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> =>
  decryptCipherRecord(record, key, index);

/** SHA-256 of a piece of a file, which may be gone afterwards. */
export { sha256 as digestPiece } from '@/platform/sha256';
