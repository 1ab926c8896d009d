import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getTranscribedIds, getTranscription, requestTranscription } from '@/api/attachments-api';
import { setActiveAccountScope } from '@/core/account-scope';
import { aeadSeal } from '@/crypto/aead';
import { bytesToBase64, joinBytes, textToBytes } from '@/crypto/encoding';
import { emitServerEvent } from '@/session/server-events';
import { useTranscriptionStore } from './transcription-store';

vi.mock('@/api/attachments-api', () => ({
  requestTranscription: vi.fn(),
  getTranscription: vi.fn(),
  getTranscribedIds: vi.fn(async (ids: string[]) => ids.filter((id) => id.endsWith('0'))),
}));

const KEY = new Uint8Array(32).fill(7);
const NONCE = new Uint8Array(24).fill(9);
const encryptText = (key: Uint8Array) =>
  bytesToBase64(joinBytes(NONCE, aeadSeal(key, NONCE, textToBytes('Уже иду.'))));

const PENDING = { attachmentId: 'voice', status: 'pending' };
const DONE = { attachmentId: 'voice', status: 'done', textCiphertext: encryptText(KEY) };

const store = useTranscriptionStore.getState;
const request = () => store().request('voice', bytesToBase64(KEY));
const entry = () => store().byAttachmentId.voice;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.clearAllMocks();
  vi.useRealTimers();
  setActiveAccountScope(crypto.randomUUID());
});

test.each([
  ['a text', { status: 'done', text: 'Уже иду.' }, DONE],
  [
    'a text encrypted with another key',
    { status: 'failed' },
    { ...DONE, textCiphertext: encryptText(new Uint8Array(32)) },
  ],
  ['a truncated text', { status: 'failed' }, { ...DONE, textCiphertext: 'AAAA' }],
  ['no text', { status: 'failed' }, { ...DONE, textCiphertext: undefined }],
  ['an unknown status', { status: 'failed' }, { ...PENDING, status: 'silence' }],
])('a response with %s results in %o', async (_, expected, response) => {
  vi.mocked(requestTranscription).mockResolvedValue(response);
  await request();
  expect(entry()).toEqual(expected);
});

test('a text arrives with the server’s notice, and an older response does not undo it', async () => {
  vi.mocked(requestTranscription).mockResolvedValue(PENDING);
  await request();
  await request();
  expect(requestTranscription).toHaveBeenCalledTimes(1);

  let respondLate = (_: typeof PENDING) => {};
  vi.mocked(getTranscription).mockReturnValueOnce(new Promise((resolve) => (respondLate = resolve)));
  await vi.advanceTimersByTimeAsync(3000);
  vi.mocked(getTranscription).mockResolvedValue(DONE);
  emitServerEvent('attachment.transcribed', { attachmentId: 'voice' });
  await vi.advanceTimersByTimeAsync(0);
  respondLate({ ...PENDING, status: 'failed' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(entry()).toMatchObject({ status: 'done' });
  expect(getTranscription).toHaveBeenCalledTimes(2);
});

test('a transcription times out, and can be requested again after a failure', async () => {
  vi.mocked(requestTranscription).mockResolvedValue(PENDING);
  vi.mocked(getTranscription).mockRejectedValue(new Error('offline'));
  await request();
  await vi.advanceTimersByTimeAsync(359_000);
  expect(entry()).toEqual({ status: 'pending' });
  await vi.advanceTimersByTimeAsync(7000);
  expect(entry()).toEqual({ status: 'failed' });
  vi.mocked(requestTranscription).mockResolvedValue(DONE);
  await request();
  expect(entry()).toMatchObject({ status: 'done' });
});

test('the server is queried about many messages at a time, once about each, and not after the user has signed out', async () => {
  const ids = Array.from({ length: 250 }, (_, index) => `v${index}`);
  for (const id of [...ids, ...ids, '../forged']) store().peek(id);
  await vi.advanceTimersByTimeAsync(400);
  expect(vi.mocked(getTranscribedIds).mock.calls.map(([batch]) => batch.length)).toEqual([100, 100]);
  expect(store().serverDone).toMatchObject({ v0: true, v190: true });
  expect(store().serverDone).not.toHaveProperty('v1');
  setActiveAccountScope('another');
  await vi.advanceTimersByTimeAsync(1000);
  expect(getTranscribedIds).toHaveBeenCalledTimes(2);
  expect(store().serverDone).toEqual({});
});
