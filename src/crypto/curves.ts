import { ed25519, x25519 } from '@noble/curves/ed25519.js';
import { randomBytes } from '@/platform/random';
import { joinBytes } from './encoding';

/**
 * Browsers generate keys, sign and verify off the main thread. The portable implementation first computes a
 * table, which would block the page. It is used on phones, on pages without HTTPS and in browsers that do not
 * support the curve.
 */
const native = globalThis.crypto?.subtle as SubtleCrypto | undefined;

const KEY_BYTES = 32;

/** 32 bytes each. */
export interface KeyPair {
  publicKey: Uint8Array;
  privateKey: Uint8Array;
}

/** X25519 for key agreement, Ed25519 for signatures. */
export type Curve = 'X25519' | 'Ed25519';

export async function newKeyPair(curve: Curve): Promise<KeyPair> {
  try {
    if (native) return await newNativePair(native, curve);
  } catch {
    // The browser does not support this curve.
  }
  const privateKey = randomBytes(KEY_BYTES);
  return { publicKey: (curve === 'X25519' ? x25519 : ed25519).getPublicKey(privateKey), privateKey };
}

async function newNativePair(subtle: SubtleCrypto, curve: Curve): Promise<KeyPair> {
  const uses: KeyUsage[] = curve === 'X25519' ? ['deriveBits'] : ['sign', 'verify'];
  const pair = (await subtle.generateKey({ name: curve }, true, uses)) as CryptoKeyPair;
  const [publicKey, pkcs8] = await Promise.all([
    subtle.exportKey('raw', pair.publicKey),
    subtle.exportKey('pkcs8', pair.privateKey),
  ]);
  return { publicKey: new Uint8Array(publicKey), privateKey: new Uint8Array(pkcs8).slice(-KEY_BYTES) };
}

/** The PKCS #8 prefix that browsers expect before an Ed25519 key. */
const PKCS8_PREFIX = Uint8Array.of(48, 46, 2, 1, 0, 48, 5, 6, 3, 43, 101, 112, 4, 34, 4, 32);

/** Signs with Ed25519. */
export async function sign(message: Uint8Array, privateKey: Uint8Array): Promise<Uint8Array> {
  try {
    if (native) return await signNatively(native, message, privateKey);
  } catch {
    // The browser does not support this curve.
  }
  return ed25519.sign(message, privateKey);
}

/** Verifies an Ed25519 signature. */
export async function verify(signature: Uint8Array, message: Uint8Array, publicKey: Uint8Array) {
  try {
    if (native) return await verifyNatively(native, signature, message, publicKey);
  } catch {
    // The browser does not support this curve.
  }
  return ed25519.verify(signature, message, publicKey);
}

async function verifyNatively(
  subtle: SubtleCrypto,
  signature: Uint8Array,
  message: Uint8Array,
  publicKey: Uint8Array,
) {
  const key = await subtle.importKey('raw', publicKey as Uint8Array<ArrayBuffer>, 'Ed25519', false, [
    'verify',
  ]);
  return subtle.verify(
    'Ed25519',
    key,
    signature as Uint8Array<ArrayBuffer>,
    message as Uint8Array<ArrayBuffer>,
  );
}

async function signNatively(subtle: SubtleCrypto, message: Uint8Array, privateKey: Uint8Array) {
  const pkcs8 = joinBytes(PKCS8_PREFIX, privateKey) as Uint8Array<ArrayBuffer>;
  const key = await subtle.importKey('pkcs8', pkcs8, 'Ed25519', false, ['sign']);
  return new Uint8Array(await subtle.sign('Ed25519', key, message as Uint8Array<ArrayBuffer>));
}
