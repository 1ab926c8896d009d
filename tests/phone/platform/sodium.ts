import { argon2Sync } from 'node:crypto';
import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';

const view = (buffer: ArrayBuffer) => new Uint8Array(buffer);
const textBytes = (text: string) => new TextEncoder().encode(text);

/** The library's functions, as the native module installs them in the JS engine. */
const functions = {
  jsi_crypto_pwhash_SALTBYTES: 16,
  jsi_crypto_pwhash_ALG_ARGON2ID13: 2,
  jsi_crypto_aead_xchacha20poly1305_ietf_encrypt: (
    message: ArrayBuffer,
    additionalData: string,
    nonce: ArrayBuffer,
    key: ArrayBuffer,
  ) => xchacha20poly1305(view(key), view(nonce), textBytes(additionalData)).encrypt(view(message)).buffer,
  jsi_crypto_aead_xchacha20poly1305_ietf_decrypt: (
    ciphertext: ArrayBuffer,
    additionalData: string,
    nonce: ArrayBuffer,
    key: ArrayBuffer,
  ) => xchacha20poly1305(view(key), view(nonce), textBytes(additionalData)).decrypt(view(ciphertext)).buffer,
  jsi_crypto_pwhash: (
    length: number,
    password: ArrayBuffer,
    salt: ArrayBuffer,
    passes: number,
    memoryBytes: number,
  ) => {
    const options = { parallelism: 1, tagLength: length, memory: memoryBytes / 1024, passes };
    const hash = argon2Sync('argon2id', { message: view(password), nonce: view(salt), ...options });
    return new Uint8Array(hash).buffer;
  },
};

export const Libsodium = { install: () => Object.assign(globalThis, functions) };
