import { sha256 } from '@noble/hashes/sha2.js';
import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import * as secureStore from '@/platform/secure-store';
import { settings } from '@/settings';
import { base64ToBytes, bytesToBase64, bytesToText } from './encoding';
import { getConversationKeyMaterial, setConversationKeyMaterial } from './key-store';
import {
  decodeStubEnvelope,
  descramble,
  prepareStubEnvelope,
  scramble,
  stubGenerateKeystream,
} from './legacy-stub';

test.each(['', 'Привет', 'x'.repeat(33), '👋'.repeat(2000)])('scrambled texts can be read', async (text) => {
  const first = await prepareStubEnvelope('c1', 0, text);
  const second = await prepareStubEnvelope('c1', 0, text);
  expect(first.ciphertext).not.toBe(second.ciphertext);
  expect(await decodeStubEnvelope('c1', first.ciphertext)).toEqual({ status: 'decoded', text });
  expect(base64ToBytes(JSON.parse(first.ciphertext).c)).toHaveLength(
    new TextEncoder().encode(settings.stubMarker + text).length,
  );
});

test('the keystream is a hash of material, nonce and block number', async () => {
  const hash = async (text: string) =>
    new Uint8Array(await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text)));
  const expected = [...(await hash('M:n:0')), ...(await hash('M:n:1'))].slice(0, 37);
  expect([...stubGenerateKeystream('M', 'n', 37)]).toEqual(expected);
});

test('decoding an unreadable text returns the reason', async () => {
  const { ciphertext } = await prepareStubEnvelope('c1', 1, 'Привет');
  const envelope = JSON.parse(ciphertext);
  const getReason = async (changes: object) =>
    (await decodeStubEnvelope('c1', JSON.stringify({ ...envelope, ...changes }))) as { reason: string };
  expect((await getReason({ v: 2 })).reason).toBe('marker-mismatch');
  expect((await getReason({ v: '1' })).reason).toBe('malformed-envelope');
  expect((await getReason({ c: '' })).reason).toBe('malformed-envelope');
  expect(await decodeStubEnvelope('c1', 'нет')).toMatchObject({
    status: 'failed',
    reason: expect.stringMatching(/JSON/),
  });
});

test('no key material is stored for unreadable texts and made-up versions', async () => {
  const scrambled = (version: number) => {
    const material = sha256(new TextEncoder().encode(`${settings.stubPepper}:c3:${version}`));
    return scramble(bytesToBase64(material), version, 'Привет');
  };
  const broken = JSON.stringify({ v: 2, n: 'n', c: 'cccc' });
  for (const text of [scrambled(1), broken, scrambled(0.5), scrambled(100)])
    await decodeStubEnvelope('c3', text);
  expect(await decodeStubEnvelope('c3', scrambled(0.5))).toEqual({ status: 'decoded', text: 'Привет' });
  const storedMaterials = await Promise.all(
    [1, 2, 0.5, 100].map((version) => getConversationKeyMaterial('c3', version)),
  );
  expect(storedMaterials.map(Boolean)).toEqual([true, false, false, false]);
});

test('a text can be read even if the device storage is full', async () => {
  const { ciphertext } = await prepareStubEnvelope('c4', 0, 'Привет');
  setActiveAccountScope('boris');
  vi.spyOn(secureStore, 'setItem').mockRejectedValueOnce(new DOMException('no room', 'QuotaExceededError'));
  expect(await decodeStubEnvelope('c4', ciphertext)).toEqual({ status: 'decoded', text: 'Привет' });
});

test('stored key material takes precedence over derived material', async () => {
  await setConversationKeyMaterial('c2', 0, 'kept');
  const { ciphertext } = await prepareStubEnvelope('c2', 0, 'Привет');
  expect(descramble('kept', JSON.parse(ciphertext))).toBe('Привет');
});

test('pepper, marker and labels come from the deployment’s settings', async () => {
  vi.stubEnv('EXPO_PUBLIC_STUB_PEPPER', 'pepper');
  vi.stubEnv('EXPO_PUBLIC_STUB_MARKER', 'MARK');
  vi.stubEnv('EXPO_PUBLIC_STUB_KIND_LABELS', 'group,topic,space,alias,note,photo');
  vi.resetModules();
  const { encryptSpaceName } = await import('./metadata');
  const { n, c } = JSON.parse((await encryptSpaceName('s1', 'Дача')).nameCiphertext);
  vi.unstubAllEnvs();
  const material = await crypto.subtle.digest('SHA-256', new TextEncoder().encode('pepper:space:s1:1'));
  const stream = stubGenerateKeystream(bytesToBase64(new Uint8Array(material)), n, 12);
  expect(bytesToText(base64ToBytes(c).map((byte, index) => byte ^ stream[index]!))).toBe('MARKДача');
});
