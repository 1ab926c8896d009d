import { argon2id } from '@noble/hashes/argon2.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { argon2id as platformArgon2id } from '@/platform/argon2';
import { randomBytes } from '@/platform/random';
import { ApiError, apiClient } from '@/session/api-client';
import { base64ToBytes, bytesToBase64, textToBytes } from './encoding';
import {
  deleteStoredPasswordKey,
  derivePasswordKeys,
  forgetPasswordKey,
  hasSessionPasswordKey,
  newKdf,
  openAccountKey,
  prelogin,
  rememberPasswordKey,
  restorePasswordKey,
  sealAccountKey,
  sessionPasswordKey,
} from './password-keys';

vi.mock('@/platform/argon2', { spy: true });

const quickKdf = { ...newKdf(), memoryKiB: 64, iterations: 1 };

test('composed and decomposed letters in a password give the same keys', async () => {
  const kdf = { ...quickKdf, parallelism: 2 };
  const composed = await derivePasswordKeys('Й é', kdf);
  const decomposed = await derivePasswordKeys('Й é'.normalize('NFD'), kdf);
  expect(decomposed).toEqual(composed);
  const secret = argon2id(textToBytes('Й é'), base64ToBytes(kdf.salt), { m: 64, t: 1, p: 2, dkLen: 32 });
  const expected = hkdf(sha256, secret, undefined, textToBytes('kp-login-v1'), 32);
  expect(composed.loginKey).toBe(bytesToBase64(expected));
  expect(composed.encKey).not.toEqual(base64ToBytes(composed.loginKey));
  // The slow implementation is only used if the platform's own is missing or wrong.
  expect(platformArgon2id).toHaveBeenLastCalledWith(expect.anything(), expect.anything(), {
    memoryKiB: 64,
    passes: 1,
    parallelism: 2,
    length: 32,
  });
});

test('an unsupported key derivation is rejected and named in the error', async () => {
  await expect(derivePasswordKeys('x', { ...quickKdf, alg: 'scrypt' })).rejects.toThrow(
    'unsupported kdf scrypt',
  );
});

test.each([
  [{ kdf: quickKdf }, { supported: true, kdf: quickKdf }],
  [{ kdf: null }, { supported: true, kdf: null }],
])('prelogin with the response %j returns %j', async (response, result) => {
  vi.spyOn(apiClient, 'post').mockResolvedValueOnce(response);
  expect(await prelogin('anna@example.org')).toEqual(result);
});

test('prelogin recognises an older server by its 404, and rejects if the server fails', async () => {
  const post = vi.spyOn(apiClient, 'post').mockRejectedValueOnce(new ApiError(404));
  expect(await prelogin('anna@example.org')).toEqual({ supported: false });
  post.mockRejectedValueOnce(new ApiError(503));
  await expect(prelogin('anna@example.org')).rejects.toMatchObject({ status: 503 });
});

test('only its owner can decrypt an archive, and only with their password', () => {
  const key = randomBytes(32);
  const encKey = randomBytes(32);
  const archive = sealAccountKey(encKey, 'anna', { keyVersion: 2, kid: 'ab', key });
  expect(openAccountKey(encKey, 'anna', archive)).toEqual(key);
  expect(openAccountKey(encKey, 'boris', archive)).toBeNull();
  expect(openAccountKey(randomBytes(32), 'anna', archive)).toBeNull();
  expect(openAccountKey(encKey, 'anna', { ...archive, keyVersion: 3 })).toBeNull();
});

test('the password key is available only for its own salt, and is overwritten when it is forgotten', () => {
  const encKey = randomBytes(32);
  rememberPasswordKey(encKey, quickKdf);
  expect(sessionPasswordKey(quickKdf.salt)).toBe(encKey);
  expect(sessionPasswordKey(newKdf().salt)).toBeNull();
  forgetPasswordKey();
  expect(hasSessionPasswordKey()).toBe(false);
  expect(encKey.every((byte) => byte === 0)).toBe(true);
});

test('an app that was closed right after sign-in still has the password key at the next start', async () => {
  const kdf = newKdf();
  rememberPasswordKey(new Uint8Array(32).fill(7), kdf);
  setActiveAccountScope('anna');
  await vi.waitFor(async () => {
    forgetPasswordKey(); // simulates the end of the process
    await restorePasswordKey();
    expect(sessionPasswordKey(kdf.salt)).toEqual(new Uint8Array(32).fill(7));
  });

  forgetPasswordKey();
  setActiveAccountScope('boris');
  await restorePasswordKey();
  expect(hasSessionPasswordKey()).toBe(false);

  setActiveAccountScope('anna');
  await deleteStoredPasswordKey();
  await restorePasswordKey();
  expect(hasSessionPasswordKey()).toBe(false);
});
