import sodium from 'react-native-libsodium';
import type { NativeSodium } from './sodium-types';

export type { NativeSodium } from './sodium-types';

export const nativeSodium: NativeSodium | null = {
  aeadEncrypt: (key, nonce, plaintext, associated) =>
    sodium.crypto_aead_xchacha20poly1305_ietf_encrypt(plaintext, bytesAsText(associated), null, nonce, key),
  aeadDecrypt: (key, nonce, ciphertext, associated) =>
    sodium.crypto_aead_xchacha20poly1305_ietf_decrypt(null, ciphertext, bytesAsText(associated), nonce, key),
};

/** The library accepts associated data only as text. Ours always is text. */
function bytesAsText(bytes: Uint8Array): string {
  return new TextDecoder().decode(bytes);
}
