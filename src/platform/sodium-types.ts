/** XChaCha20-Poly1305 with a 24-byte nonce, as the device's own library does it. */
export interface NativeSodium {
  aeadEncrypt(key: Uint8Array, nonce: Uint8Array, plaintext: Uint8Array, associated: Uint8Array): Uint8Array;
  aeadDecrypt(key: Uint8Array, nonce: Uint8Array, ciphertext: Uint8Array, associated: Uint8Array): Uint8Array;
}
