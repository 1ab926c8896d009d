import { decryptCipherRecord, encryptCipherRecord } from './attachment-records';

/** Seals a record; its plain bytes may be gone afterwards. */
export const sealRecord = async (plain: Uint8Array, index: number, key: Uint8Array): Promise<Uint8Array> =>
  encryptCipherRecord(plain, index, key);

/** Opens a record; its sealed bytes may be gone afterwards. */
export const openRecord = async (record: Uint8Array, key: Uint8Array, index: number): Promise<Uint8Array> =>
  decryptCipherRecord(record, key, index);

/** SHA-256 of a piece of a file, which may be gone afterwards. */
export { sha256 as digestPiece } from '@/platform/sha256';
