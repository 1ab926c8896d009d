const MAX_CHUNK_BYTES = 65_536;

export function randomBytes(length: number): Uint8Array {
  const bytes = new Uint8Array(length);
  for (let start = 0; start < length; start += MAX_CHUNK_BYTES) {
    crypto.getRandomValues(bytes.subarray(start, start + MAX_CHUNK_BYTES));
  }
  return bytes;
}

/** `crypto.randomUUID` exists only in secure contexts, and an address in a home network is not one. */
export function randomUuid(): string {
  const bytes = randomBytes(16);
  bytes[6] = (bytes[6]! & 0x0f) | 0x40; // version 4: random
  bytes[8] = (bytes[8]! & 0x3f) | 0x80; // the standard variant
  const hex = Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
  return [hex.slice(0, 8), hex.slice(8, 12), hex.slice(12, 16), hex.slice(16, 20), hex.slice(20)].join('-');
}
