import { ed25519, x25519 } from '@noble/curves/ed25519.js';
import { hkdf } from '@noble/hashes/hkdf.js';
import { sha256 } from '@noble/hashes/sha2.js';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { randomBytes } from '@/platform/random';
import { apiClient } from '@/session/api-client';
import { decodeAndCacheMessage } from '@/store/message-store/decode';
import { aeadSeal } from './aead';
import { advanceChain, deriveChains } from './direct-session';
import { base64ToBytes, bytesToBase64, joinBytes, textToBytes } from './encoding';
import {
  getOrCreateDeviceIdentity,
  getOrCreateOneTimePrekeys,
  getOrCreateSignedPrekey,
  loadSessionState,
} from './key-store';
import { decodeIncomingEnvelope } from './message-envelopes';

const senderKey = randomBytes(32);
const identityPublicKey = bytesToBase64(x25519.getPublicKey(senderKey));
let published: { deviceId: string; identityPublicKey: string }[];

beforeEach(() => {
  setActiveAccountScope(`u${Math.random()}`);
  published = [{ deviceId: 'd1', identityPublicKey }];
  vi.spyOn(apiClient, 'get').mockImplementation(async () => ({ devices: published }) as never);
});
afterEach(() => setActiveAccountScope(null));

/**
 * Acts as the side that starts a session and sends; the app itself only receives. Returns a function that
 * encrypts the message at a position of the chain.
 */
async function startSession({ withPrekey = false } = {}) {
  const [prekey] = withPrekey ? await getOrCreateOneTimePrekeys(1) : [];
  const ephemeral = randomBytes(32);
  const identity = base64ToBytes((await getOrCreateDeviceIdentity()).publicKey);
  const signedPrekey = base64ToBytes((await getOrCreateSignedPrekey()).publicKey);
  const secrets = [
    x25519.getSharedSecret(senderKey, signedPrekey),
    x25519.getSharedSecret(ephemeral, identity),
    x25519.getSharedSecret(ephemeral, signedPrekey),
    ...(prekey ? [x25519.getSharedSecret(ephemeral, base64ToBytes(prekey.publicKey))] : []),
  ];
  const info = textToBytes('brantlow-x3dh-root-v1');
  const root = hkdf(sha256, joinBytes(...secrets), new Uint8Array(32), info, 32);
  const init = {
    type: 'session-init',
    senderIdentityPublicKey: identityPublicKey,
    senderEphemeralPublicKey: bytesToBase64(x25519.getPublicKey(ephemeral)),
    usedOneTimePrekeyPublicKey: prekey?.publicKey ?? null,
  };
  return (chainIndex: number, text: string, { isInit = false } = {}) => {
    let step = advanceChain(deriveChains(root).chainAtoB);
    for (let index = 0; index < chainIndex; index++) step = advanceChain(step.nextChainKey);
    const nonce = randomBytes(24);
    return {
      ciphertext: bytesToBase64(aeadSeal(step.messageKey, nonce, textToBytes(text))),
      messageHeader: { chainIndex, nonce: bytesToBase64(nonce), ...(isInit ? init : {}) },
    };
  };
}

const decrypt = async (message: { ciphertext: string; messageHeader: unknown }) => {
  const result = await decodeIncomingEnvelope({
    conversationId: 'c1',
    conversationType: 'direct',
    senderId: 'anna',
    senderDeviceId: 'd1',
    cryptoFormat: 'DIRECT_RATCHET_V1',
    ...message,
  });
  return result.text ?? result.reason;
};

test('messages are decrypted in order, gaps are skipped, and repeated messages are rejected', async () => {
  const encrypt = await startSession({ withPrekey: true });
  const first = encrypt(0, 'раз', { isInit: true });
  expect(await decrypt(encrypt(1, 'рано'))).toBe('no local session and message is not a session-init');
  expect(await decrypt(first)).toBe('раз');
  expect(await decrypt(encrypt(1, 'два', { isInit: true }))).toBe('два');
  expect(await decrypt(encrypt(4, 'пять'))).toBe('пять');
  expect(await decrypt(first)).toBe('chain-index-behind-local-state');
  expect(await decrypt(encrypt(5, 'шесть'))).toBe('шесть');
});

test.each([true, false])(
  'a first message repeated after a newer session has started changes nothing (one-time prekey: %s)',
  async (withPrekey) => {
    const first = (await startSession({ withPrekey }))(0, 'раз', { isInit: true });
    expect(await decrypt(first)).toBe('раз');
    const encrypt = await startSession({ withPrekey });
    expect(await decrypt(encrypt(0, 'заново', { isInit: true }))).toBe('заново');
    const stored = await loadSessionState('c1');
    expect(await decrypt(first)).not.toBe('раз');
    expect(await loadSessionState('c1')).toEqual(stored);
    expect(await decrypt(encrypt(1, 'два'))).toBe('два');
  },
);

test('a message that cannot be decrypted leaves the session unchanged', async () => {
  const encrypt = await startSession();
  await decrypt(encrypt(0, 'раз', { isInit: true }));
  const stored = await loadSessionState('c1');
  const encryptInOtherSession = await startSession({ withPrekey: true });
  const { ciphertext, messageHeader } = encryptInOtherSession(0, 'чужое', { isInit: true });
  const invalidMessages = [
    { ciphertext: encrypt(1, 'x').ciphertext, messageHeader },
    { ciphertext, messageHeader: { ...messageHeader, usedOneTimePrekeyPublicKey: identityPublicKey } },
    { ciphertext, messageHeader: { chainIndex: 3_000_000_000, nonce: 'AAAA' } },
    { ciphertext, messageHeader: { chainIndex: 1.5, nonce: 'AAAA' } },
    { ciphertext, messageHeader: JSON.stringify(messageHeader) },
  ];
  expect(await Promise.all(invalidMessages.map(decrypt))).toEqual([
    'aead-decrypt-failed',
    'incoming session bootstrap failed',
    'chain-index-too-far-ahead',
    'ratchet-advance-produced-no-key',
    'malformed-ratchet-header',
  ]);
  expect(await loadSessionState('c1')).toEqual(stored);
  expect(await decrypt(encrypt(1, 'два'))).toBe('два');
});

test('a new session requires the identity its sender published, as long as the server lists that device', async () => {
  const encrypt = await startSession();
  published = [{ deviceId: 'd1', identityPublicKey: bytesToBase64(ed25519.getPublicKey(senderKey)) }];
  expect(await decrypt(encrypt(0, 'раз', { isInit: true }))).toBe('sender-identity-not-published');
  expect(await loadSessionState('c1')).toBeNull();
  published = [];
  expect(await decrypt(encrypt(0, 'раз', { isInit: true }))).toBe('раз');
});

test('a message can be decrypted from the local database, and its text remains available after that', async () => {
  const encrypt = await startSession();
  const { ciphertext, messageHeader } = encrypt(0, 'раз', { isInit: true });
  const stored = {
    messageId: 'm1',
    conversationId: 'c1',
    senderId: 'anna',
    senderDeviceId: 'd1',
    cryptoFormat: 'DIRECT_RATCHET_V1',
    ciphertext,
    messageHeader: JSON.stringify(messageHeader),
  };
  for (let time = 0; time < 2; time++) {
    expect(await decodeAndCacheMessage(stored, 'direct')).toEqual({
      renderText: 'раз',
      decodeStatus: 'decoded',
    });
  }
});
