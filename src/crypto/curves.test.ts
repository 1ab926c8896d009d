import { ed25519, x25519 } from '@noble/curves/ed25519.js';
import { afterEach, expect, test, vi } from 'vitest';
import { randomBytes } from '@/platform/random';

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['a browser that supports the curves', globalThis.crypto.subtle],
  [
    'a browser without support for the curves',
    { generateKey: () => Promise.reject(), importKey: () => Promise.reject() },
  ],
  ['a page without HTTPS', undefined],
])('%s creates the same keys and signatures', async (_, subtle) => {
  const getRandomValues = globalThis.crypto.getRandomValues.bind(globalThis.crypto);
  vi.stubGlobal('crypto', { subtle, getRandomValues });
  vi.resetModules();
  const { newKeyPair, sign, verify } = await import('./curves');
  const keyPair = await newKeyPair('X25519');
  expect(x25519.getPublicKey(keyPair.privateKey)).toEqual(keyPair.publicKey);
  const signing = await newKeyPair('Ed25519');
  expect(ed25519.getPublicKey(signing.privateKey)).toEqual(signing.publicKey);
  const message = randomBytes(100);
  const signature = await sign(message, signing.privateKey);
  expect(signature).toEqual(ed25519.sign(message, signing.privateKey));
  expect(await verify(signature, message, signing.publicKey)).toBe(true);
  expect(await verify(signature, randomBytes(100), signing.publicKey)).toBe(false);
});
