import { sha256 as portable } from '@noble/hashes/sha2.js';

/** Pages without HTTPS only have the portable function. */
export async function sha256(bytes: Uint8Array): Promise<Uint8Array> {
  if (!globalThis.crypto.subtle) return portable(bytes);
  return new Uint8Array(await crypto.subtle.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>));
}
