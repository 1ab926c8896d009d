import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { type NativeSodium, nativeSodium } from '@/platform/sodium';
import { textToBytes } from './encoding';

const TAG_BYTES = 16;

const portableCipher: NativeSodium = {
  aeadEncrypt: (key, nonce, plaintext, associated) =>
    xchacha20poly1305(key, nonce, associated).encrypt(plaintext),
  aeadDecrypt: (key, nonce, sealed, associated) => xchacha20poly1305(key, nonce, associated).decrypt(sealed),
};

/** Undefined until first use. */
let verifiedNative: NativeSodium | null | undefined;

/** Returns the native library if it behaves exactly like the portable cipher, otherwise null. */
export function getNativeSodium(): NativeSodium | null {
  if (verifiedNative === undefined)
    verifiedNative = nativeSodium && matchesPortable(nativeSodium) ? nativeSodium : null;
  return verifiedNative;
}

export function matchesPortable(native: NativeSodium): boolean {
  const key = Uint8Array.from({ length: 32 }, (_, index) => index * 7 + 1);
  const nonce = Uint8Array.from({ length: 24 }, (_, index) => 255 - index * 5);
  const plaintext = textToBytes('Проверка шифра, 0123456789');
  const associated = textToBytes('kp-msg-v2|check|check|1');
  try {
    const sealed = portableCipher.aeadEncrypt(key, nonce, plaintext, associated);
    if (!areBytesEqual(native.aeadEncrypt(key, nonce, plaintext, associated), sealed)) return false;
    if (!areBytesEqual(native.aeadDecrypt(key, nonce, sealed, associated), plaintext)) return false;
    const altered = sealed.slice();
    altered[0]! ^= 1;
    return !canDecrypt(native, key, nonce, altered, associated);
  } catch {
    return false; // a library that fails here is not used at all
  }
}

function canDecrypt(cipher: NativeSodium, ...sealed: Parameters<NativeSodium['aeadDecrypt']>): boolean {
  try {
    cipher.aeadDecrypt(...sealed);
    return true;
  } catch {
    return false;
  }
}

export function areBytesEqual(a: Uint8Array, b: Uint8Array): boolean {
  return a.length === b.length && a.every((byte, index) => byte === b[index]);
}

/** Returns the ciphertext followed by its 16-byte tag. The label is authenticated but not included. */
export function aeadSeal(key: Uint8Array, nonce: Uint8Array, plaintext: Uint8Array, label = ''): Uint8Array {
  return (getNativeSodium() ?? portableCipher).aeadEncrypt(key, nonce, plaintext, textToBytes(label));
}

/** Throws if anything was altered, or if the key, nonce or label differs. */
export function aeadOpen(key: Uint8Array, nonce: Uint8Array, sealed: Uint8Array, label = ''): Uint8Array {
  // Otherwise the native library would allocate a buffer of negative length.
  if (sealed.length < TAG_BYTES) throw new Error('the ciphertext is shorter than its tag');
  return (getNativeSodium() ?? portableCipher).aeadDecrypt(key, nonce, sealed, textToBytes(label));
}
