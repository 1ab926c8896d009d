/**
 * A password yields two keys. One authenticates the user to the server; the other never leaves the device and
 * encrypts the account key. The server learns neither the password nor the second key.
 */
import { hkdf } from '@noble/hashes/hkdf.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { createSignInCheck, onAccountScopeChange } from '@/core/account-scope';
import { argon2id } from '@/platform/argon2';
import { randomBytes } from '@/platform/random';
import { deleteItem, getItem, setItem } from '@/platform/secure-store';
import { ApiError, apiClient } from '@/session/api-client';
import { parseJson } from '@/tools/parse-json';
import { aeadOpen, aeadSeal, areBytesEqual } from './aead';
import { base64ToBytes, bytesToBase64, textToBytes } from './encoding';
import { getItemName } from './key-store';
import type { VersionedKey } from './stored-keys';

/** How keys are derived from an account's password. Stored by the server. */
export interface PasswordKdf {
  alg: string;
  /** Base64 of 16 bytes. */
  salt: string;
  memoryKiB: number;
  iterations: number;
  parallelism: number;
}

export interface PasswordKeys {
  /** Base64; sent instead of the password. */
  loginKey: string;
  encKey: Uint8Array;
}

/** The account key, encrypted with the password. */
export interface AccountKeyArchive {
  keyVersion: number;
  keyId: string;
  n: string;
  c: string;
}

export type PreloginResult = { supported: true; kdf: PasswordKdf | null } | { supported: false };

export function newKdf(): PasswordKdf {
  return {
    alg: 'argon2id',
    salt: bytesToBase64(randomBytes(16)),
    memoryKiB: 19456,
    iterations: 2,
    parallelism: 1,
  };
}

export async function derivePasswordKeys(password: string, kdf: PasswordKdf): Promise<PasswordKeys> {
  if (kdf.alg !== 'argon2id') throw new Error(`unsupported kdf ${kdf.alg}`);
  // The same password may be typed with composed or decomposed letters.
  const passwordBytes = textToBytes(password.normalize('NFKC'));
  const key = await hashPassword(passwordBytes, base64ToBytes(kdf.salt), kdf);
  passwordBytes.fill(0);
  const derive = (info: string) => hkdf(sha256, key, undefined, textToBytes(info), 32);
  const keys = { loginKey: bytesToBase64(derive('kp-login-v1')), encKey: derive('kp-archive-v1') };
  key.fill(0);
  return keys;
}

async function hashPassword(password: Uint8Array, salt: Uint8Array, kdf: PasswordKdf): Promise<Uint8Array> {
  const { memoryKiB, iterations, parallelism } = kdf;
  nativeHashCheck ??= isNativeHashCorrect();
  if (await nativeHashCheck) {
    try {
      // A copy, because the platform may move the bytes to another thread. The fallback below needs them.
      return await argon2id(password.slice(), salt, {
        memoryKiB,
        passes: iterations,
        parallelism,
        length: 32,
      });
    } catch {
      // The portable implementation is slower but always available.
    }
  }
  const { argon2idAsync } = await import('@noble/hashes/argon2.js');
  return argon2idAsync(password, salt, { m: memoryKiB, t: iterations, p: parallelism, dkLen: 32 });
}

let nativeHashCheck: Promise<boolean> | undefined;

/** The portable implementation's result for the check below. Computing it would block the page for 80 ms. */
const EXPECTED_HASH = 'lIWUA6p+46U9fH50XCTytLK3zJOXugVJXkfaAbOXYMc=';

/** The platform's implementation is used only if it gives the same result as the portable one. */
async function isNativeHashCorrect(): Promise<boolean> {
  const password = textToBytes('проверка');
  const salt = Uint8Array.from({ length: 16 }, (_, index) => index);
  try {
    const hashed = await argon2id(password.slice(), salt, {
      memoryKiB: 256,
      passes: 1,
      parallelism: 1,
      length: 32,
    });
    return areBytesEqual(hashed, base64ToBytes(EXPECTED_HASH));
  } catch {
    return false;
  }
}

/** Returns how keys are derived from the password. `kdf` is null if the account has no login key yet. */
export async function prelogin(email: string): Promise<PreloginResult> {
  try {
    const { kdf } = await apiClient.post<{ kdf: PasswordKdf | null }>(
      '/auth/prelogin',
      { email },
      { isIdempotent: true },
    );
    return { supported: true, kdf: kdf ?? null };
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return { supported: false };
    throw error;
  }
}

/**
 * Known from the moment a password was entered until the session ends. The key store keeps a copy until the
 * account key is archived: otherwise an app that is closed right after sign-in could not decrypt the archive.
 */
let passwordKey: { encKey: Uint8Array; salt: string } | null = null;

const STORED_KEY_NAME = 'unfinished_sign_in_v1';

onAccountScopeChange((scope) => {
  if (scope) void storePasswordKey();
});

export function rememberPasswordKey(encKey: Uint8Array, kdf: PasswordKdf) {
  passwordKey = { encKey, salt: kdf.salt };
}

async function storePasswordKey() {
  if (!passwordKey) return;
  const { encKey, salt } = passwordKey;
  // Without this copy, the key is lost only if the app is closed now.
  await setItem(getItemName(STORED_KEY_NAME), JSON.stringify({ key: bytesToBase64(encKey), salt })).catch(
    () => {},
  );
}

/** Restores the password key of an interrupted sign-in. */
export async function restorePasswordKey(): Promise<void> {
  if (passwordKey) return;
  const isSameSignIn = createSignInCheck();
  const stored = parseJson(await getItem(getItemName(STORED_KEY_NAME)).catch(() => null)) as {
    key?: string;
    salt?: string;
  } | null;
  if (!stored?.key || !stored.salt || passwordKey || !isSameSignIn()) return;
  passwordKey = { encKey: base64ToBytes(stored.key), salt: stored.salt };
}

/** Deletes the stored copy of the password key once it is no longer needed. */
export async function deleteStoredPasswordKey(): Promise<void> {
  await deleteItem(getItemName(STORED_KEY_NAME)).catch(() => {}); // the next start tries again
}

/**
 * Returns null also if the password has since been changed on another device. Use the key before the next
 * `await`: its bytes are overwritten when the session ends.
 */
export function sessionPasswordKey(salt: string): Uint8Array | null {
  return passwordKey?.salt === salt ? passwordKey.encKey : null;
}

export function hasSessionPasswordKey(): boolean {
  return passwordKey !== null;
}

export function forgetPasswordKey() {
  passwordKey?.encKey.fill(0);
  passwordKey = null;
}

const archiveLabel = (userId: string, keyVersion: number, keyId: string) =>
  `kp-archive-v1|${userId}|${keyVersion}|${keyId}`;

export function sealAccountKey(
  encKey: Uint8Array,
  userId: string,
  { keyVersion, kid, key }: VersionedKey,
): AccountKeyArchive {
  const nonce = randomBytes(24);
  const sealed = aeadSeal(encKey, nonce, key, archiveLabel(userId, keyVersion, kid));
  return { keyVersion, keyId: kid, n: bytesToBase64(nonce), c: bytesToBase64(sealed) };
}

/** Returns null if the password or the user is wrong, or if the archive is damaged. */
export function openAccountKey(
  encKey: Uint8Array,
  userId: string,
  { keyVersion, keyId, n, c }: AccountKeyArchive,
): Uint8Array | null {
  try {
    return aeadOpen(encKey, base64ToBytes(n), base64ToBytes(c), archiveLabel(userId, keyVersion, keyId));
  } catch {
    return null;
  }
}
