/** XChaCha20-Poly1305 with a 24-byte nonce, as implemented by the device's native library. */
export interface NativeSodium {
  aeadEncrypt(key: Uint8Array, nonce: Uint8Array, plaintext: Uint8Array, associated: Uint8Array): Uint8Array;
  aeadDecrypt(key: Uint8Array, nonce: Uint8Array, ciphertext: Uint8Array, associated: Uint8Array): Uint8Array;
}
