import { xchacha20poly1305 } from '@noble/ciphers/chacha.js';
import { ed25519, x25519 } from '@noble/curves/ed25519.js';
import { expect, test } from 'vitest';
import { randomBytes } from '@/platform/random';
import type { NativeSodium } from '@/platform/sodium';
import { matchesPortable } from './aead';
import { base64ToBytes, bytesToBase64, bytesToHex, bytesToText, textToBytes } from './encoding';
import {
  decryptMessage,
  decryptPreview,
  encryptMessage,
  encryptWithMessageKey,
  isKeyV2Header,
  openChatKey,
  openMessageKeyAsBot,
  parseSealedText,
  sealChatKey,
  sealMessageKeyToBot,
} from './envelopes';

const createKeyPair = (curve: typeof x25519 | typeof ed25519) => {
  const privateKey = randomBytes(32);
  return { privateKey: bytesToBase64(privateKey), publicKey: bytesToBase64(curve.getPublicKey(privateKey)) };
};

test.each([
  [[], ''],
  [[0], 'AA=='],
  [[0, 0xab], 'AKs='],
  [[255, 254, 253], '//79'],
])('bytes %j are encoded as %s', (bytes, text) => {
  expect(bytesToBase64(Uint8Array.from(bytes))).toBe(text);
  expect([...base64ToBytes(text)]).toEqual(bytes);
  expect([...base64ToBytes(text.replace(/=+$/, ''))]).toEqual(bytes);
});

test('hex keeps leading zeros, and text keeps its byte order mark', () => {
  expect(bytesToHex(Uint8Array.of(0, 0xab))).toBe('00ab');
  expect(bytesToText(textToBytes('\uFEFFда'))).toBe('\uFEFFда');
});

const portable: NativeSodium = {
  aeadEncrypt: (key, nonce, text, associated) => xchacha20poly1305(key, nonce, associated).encrypt(text),
  aeadDecrypt: (key, nonce, sealed, associated) => xchacha20poly1305(key, nonce, associated).decrypt(sealed),
};

test.each<[behaviour: string, isAccepted: boolean, changes: Partial<NativeSodium>]>([
  ['matches the portable cipher', true, {}],
  ['ignores the label', false, { aeadEncrypt: (...args) => portable.aeadEncrypt(...withoutLabel(args)) }],
  ['accepts an altered ciphertext', false, { aeadDecrypt: decryptAnything }],
  ['is not available', false, { aeadDecrypt: undefined }],
])('a native library that %s is used: %s', (_, isAccepted, changes) => {
  expect(matchesPortable({ ...portable, ...changes } as NativeSodium)).toBe(isAccepted);
});

function decryptAnything(...args: Parameters<NativeSodium['aeadDecrypt']>) {
  try {
    return portable.aeadDecrypt(...args);
  } catch {
    return new Uint8Array();
  }
}

function withoutLabel([key, nonce, text]: Parameters<NativeSodium['aeadEncrypt']>) {
  return [key, nonce, text, new Uint8Array()] as const;
}

test('a key envelope can be decrypted only for its own device, chat, version and key, and only if unaltered', async () => {
  const device = createKeyPair(x25519);
  const sender = createKeyPair(ed25519);
  const chatKey = randomBytes(32);
  const ctx = { conversationId: 'c1', keyVersion: 3, keyId: 'ab'.repeat(16), recipientDeviceId: 'd2' };
  const sealed = await sealChatKey({
    chatKey,
    ctx,
    recipientIdentityPublicKey: device.publicKey,
    senderDeviceId: 'd1',
    senderSigningPrivateKey: sender.privateKey,
    ephemeralSecret: randomBytes(32),
    nonce: randomBytes(24),
  });
  expect(Object.keys(sealed)).toEqual(['f', 'kid', 'epk', 'n', 'c', 'sd', 'sig']);
  const decrypt = (changes: object = {}, context = ctx, signingKey: string | undefined = sender.publicKey) =>
    openChatKey({
      sealed: { ...sealed, ...changes },
      ctx: context,
      identityPrivateKey: device.privateKey,
      identityPublicKey: device.publicKey,
      senderSigningPublicKey: signingKey,
    });
  expect(await decrypt()).toEqual(chatKey);
  await expect(decrypt({ kid: 'other' })).rejects.toThrow('envelope is for another key');
  for (const changes of [{ sd: 'd9' }, { n: bytesToBase64(randomBytes(24)) }, { c: sealed.epk }]) {
    await expect(decrypt(changes)).rejects.toThrow('envelope signature does not verify');
  }
  await expect(decrypt({}, { ...ctx, recipientDeviceId: 'd3' })).rejects.toThrow('signature');
  await expect(decrypt({}, { ...ctx, conversationId: 'c2' })).rejects.toThrow('signature');
  await expect(decrypt({}, ctx, '')).rejects.toThrow('signature');
});

function sealMessage(plaintext: string, slot?: string) {
  const ctx = { conversationId: 'c1', senderId: 'u7', keyVersion: 3 };
  const chatKey = randomBytes(32);
  const messageKey = randomBytes(32);
  const random = { nonce: randomBytes(24), wrapNonce: randomBytes(24) };
  const message = encryptMessage({ chatKey, keyId: 'k', ctx, plaintext, messageKey, slot, ...random });
  return { ctx, chatKey, messageKey, ...message };
}

test('a message is decrypted with its chat key, even after an edit, but not under another sender', () => {
  const { ctx, chatKey, messageKey, ciphertext, header } = sealMessage('Привет 👋');
  expect(decryptMessage(chatKey, header, ctx, ciphertext)).toBe('Привет 👋');
  expect(() => decryptMessage(chatKey, header, { ...ctx, senderId: 'u8' }, ciphertext)).toThrow();
  expect(() => decryptMessage(chatKey, header, ctx, ciphertext.slice(0, 52))).toThrow('malformed ciphertext');
  const edited = encryptWithMessageKey(messageKey, ctx, 'иначе', randomBytes(24));
  expect(decryptMessage(chatKey, header, ctx, edited)).toBe('иначе');
  expect(decryptPreview(chatKey, { ...header, pv: edited.slice(4) }, ctx)).toBeNull();
});

test('an empty message takes 56 characters, and the slot is bound to the message key', () => {
  const { ctx, chatKey, ciphertext, header } = sealMessage('', 'bot:b9');
  expect(ciphertext).toHaveLength(56);
  expect(header.k).toHaveLength(96);
  expect(decryptMessage(chatKey, header, ctx, ciphertext)).toBe('');
  expect(() => decryptMessage(chatKey, { ...header, s: undefined }, ctx, ciphertext)).toThrow();
});

test('a bot can decrypt the key of the one message that was encrypted for it', () => {
  const bot = createKeyPair(x25519);
  const { ctx, messageKey } = sealMessage('/start');
  const wrap = sealMessageKeyToBot({
    messageKey,
    ctx,
    botUserId: 'b',
    botDeviceId: 'bd',
    botIdentityPublicKey: bot.publicKey,
    ephemeralSecret: randomBytes(32),
    nonce: randomBytes(24),
  });
  const keys = { identityPrivateKey: bot.privateKey, identityPublicKey: bot.publicKey };
  expect(openMessageKeyAsBot({ wrap, ctx, ...keys })).toEqual(messageKey);
  expect(() => openMessageKeyAsBot({ wrap: { ...wrap, d: 'other' }, ctx, ...keys })).toThrow();
});

test.each([
  ['', null],
  ['Группа', null],
  ['{"f":', null],
  ['{"f":"x2","v":1,"kid":"k","n":"n","c":"c"}', null],
  ['{"f":"m2","v":"1","kid":"k","n":"n","c":"c"}', null],
  ['{"f":"m2","v":1,"kid":"k","n":"","c":"c"}', null],
  ['{"f":"a2","v":1,"kid":"k","n":"n","c":"c"}', 'a2'],
])('parseSealedText accepts only texts in a known format: %s', (text, format) => {
  expect(parseSealedText(text)?.f ?? null).toBe(format);
});

test.each([null, { v: 1, kv: 1, kid: '', k: '' }, { v: 2, kv: '1', kid: '', k: '' }])(
  '%j is not a message header',
  (value) => {
    expect(isKeyV2Header(value)).toBe(false);
  },
);
