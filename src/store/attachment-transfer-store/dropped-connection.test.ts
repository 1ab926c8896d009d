import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { addSourceForTest } from '@/platform/stored-files.node';
import { ApiError } from '@/session/api-client';
import { signInNewUser } from '@/storage/test-fixtures';
import { encryptFile } from '../../../server/demo/encrypt-file.ts';
import { isStreamingEnabled } from './engine';
import { resumeDeferredTransfers, useAttachmentTransferStore, waitForTransfer } from './index';

const key = new Uint8Array(32).fill(7);
const plain = new Uint8Array(3_000_000).fill(5);
const encrypted = encryptFile(plain, key);
const ID = '10000000-0000-4000-8000-000000000011';

/** How much of a request gets through before its connection drops. */
const UPLOADED_BYTES = 300_000;
const DOWNLOADED_BYTES = 500_000;

const requests: string[] = [];
let remainingDrops = 0;
/** Offsets of pieces that are rejected once. */
const rejectedOffsets = new Set<number>();
/** Has a 1 for every byte that was uploaded. */
const received = new Uint8Array(encrypted.length);
const getUploadOffset = () => (received.includes(0) ? received.indexOf(0) : received.length);
const storage = createServer((request, response) => {
  const range = request.headers['content-range'] ?? request.headers.range ?? '';
  const rangeStart = Number(/\d+/.exec(range) ?? 0);
  requests.push(`${request.method} ${rangeStart}`);
  const shouldDrop = request.method !== 'HEAD' && remainingDrops > 0;
  if (shouldDrop) remainingDrops -= 1;
  if (request.method === 'HEAD') {
    response.writeHead(200, { 'Upload-Offset': String(getUploadOffset()) }).end();
  } else if (request.url === '/expired') {
    response.writeHead(403).end();
  } else if (rejectedOffsets.delete(rangeStart)) {
    response.writeHead(502).end();
  } else if (request.method === 'PUT') {
    if (shouldDrop) {
      received.fill(1, rangeStart, rangeStart + UPLOADED_BYTES);
      return void request.destroy();
    }
    const finishRequest = () => {
      received.fill(1, rangeStart, rangeStart + Number(request.headers['content-length']));
      requests.push('received');
      response.end();
    };
    request.resume().on('end', () => setTimeout(finishRequest, 50));
  } else {
    response.writeHead(rangeStart > 0 ? 206 : 200, { 'Content-Length': encrypted.length - rangeStart });
    const end = shouldDrop ? rangeStart + DOWNLOADED_BYTES : encrypted.length;
    response.write(encrypted.subarray(rangeStart, end), () =>
      shouldDrop ? response.destroy() : response.end(),
    );
  }
});
await new Promise<void>((resolve) => void storage.listen(0, '127.0.0.1', resolve));
afterAll(() => void storage.close());

const target = vi.hoisted(() => ({ url: '' }));
const getStreamUpload = vi.hoisted(() => vi.fn(async (): Promise<typeof target | null> => target));
const createSession = vi.hoisted(() => vi.fn());
const getSessionStatus = vi.hoisted(() => vi.fn());
target.url = `http://127.0.0.1:${(storage.address() as AddressInfo).port}/`;
vi.mock('@/api/attachments-api', () => ({
  getStreamDownload: async () => target,
  getDownloadUrl: async () => target.url,
  getStreamUpload,
  createAttachmentSession: createSession,
  getAttachmentStatus: getSessionStatus,
  completeAttachment: async () => {},
}));

beforeEach(() => {
  signInNewUser();
  requests.length = 0;
  received.fill(0);
});

const LARGE = { uploadKind: 'MULTIPART', partSize: 1_000_000, partCount: 4 };

function upload(transferId: string) {
  addSourceForTest('file:///film', plain);
  const file = { name: 'film.mp4', mime: 'video/mp4', kind: 'video' as const, localUri: 'file:///film' };
  useAttachmentTransferStore.getState().startUpload({ ...file, transferId, conversationId: 'chat' });
}

/** Waits for the transfer to finish, without the usual delay between retries. */
async function runToEnd(id: string) {
  const retryTimer = setInterval(resumeDeferredTransfers, 20);
  const transfer = await waitForTransfer(id);
  clearInterval(retryTimer);
  return transfer?.status;
}

test('a download resumes after every dropped connection', async () => {
  remainingDrops = 4;
  const file = { name: 'film.mp4', mime: 'video/mp4', keyB64: Buffer.from(key).toString('base64') };
  const attachment = { ...file, attachmentId: ID, size: encrypted.length, plainSize: plain.length };
  useAttachmentTransferStore.getState().startDownload({ attachment, conversationId: '' });
  expect(await runToEnd(ID)).toBe('completed');
  const starts = requests.map((request) => Number(request.replace('GET ', '')));
  expect(starts).toHaveLength(5);
  expect(starts).toEqual([0, ...starts.slice(1).map((_, index) => (index + 1) * DOWNLOADED_BYTES)]);
});

test.each([
  // Its first two parts are uploaded in parallel, so each of them is dropped once.
  ['large', LARGE, [UPLOADED_BYTES, 1_000_000, 2_000_000, 3_000_000]],
  ['small', { uploadKind: 'SINGLE' }, [2 * UPLOADED_BYTES]],
])(
  'the upload of a %s file resumes its session after dropped connections, and streaming stays enabled',
  async (_, kind, partStarts) => {
    createSession.mockClear().mockResolvedValue({ attachmentId: ID, singleUploadUrl: target.url, ...kind });
    getSessionStatus.mockResolvedValue({ status: 'UPLOADING', ...kind });
    getSessionStatus.mockRejectedValueOnce(new TypeError('Network request failed'));
    Object.assign(target, kind);
    remainingDrops = 2;
    upload('a_0');
    expect([await runToEnd('a_0'), isStreamingEnabled()]).toEqual(['completed', true]);
    expect([createSession.mock.calls.length, getUploadOffset()]).toEqual([1, encrypted.length]);
    const afterDrops = requests.slice(requests.lastIndexOf('HEAD 0') + 1);
    expect(afterDrops).toEqual(partStarts.flatMap((start) => [`PUT ${start}`, 'received'])); // one at a time
  },
);

test('an upload that makes progress keeps streaming, even if a piece is rejected now and then', async () => {
  createSession.mockResolvedValue({ attachmentId: ID, ...LARGE });
  Object.assign(target, LARGE);
  rejectedOffsets.add(1_000_000).add(3_000_000);
  upload('a_1');
  expect([await runToEnd('a_1'), isStreamingEnabled(), getUploadOffset()]).toEqual([
    'completed',
    true,
    encrypted.length,
  ]);
});

test('a session whose status the server cannot report is replaced by a new one', async () => {
  createSession
    .mockClear()
    .mockResolvedValue({ attachmentId: ID, singleUploadUrl: target.url, uploadKind: 'SINGLE' });
  getSessionStatus.mockReset().mockRejectedValue(new ApiError(500));
  remainingDrops = 1;
  upload('a_2');
  expect(await runToEnd('a_2')).toBe('completed');
  expect(createSession).toHaveBeenCalledTimes(2);
});

test('an upload whose address has expired fails, and gets a new address when the user retries it', async () => {
  const kind = { attachmentId: ID, uploadKind: 'SINGLE' };
  createSession.mockReset().mockResolvedValue({ ...kind, singleUploadUrl: target.url });
  createSession.mockResolvedValueOnce({ ...kind, singleUploadUrl: `${target.url}expired` });
  getSessionStatus.mockReset().mockResolvedValue({ ...kind, status: 'UPLOADING' });
  getStreamUpload.mockResolvedValue(null);
  upload('a_3');
  expect(await runToEnd('a_3')).toBe('failed');
  useAttachmentTransferStore.getState().retryUpload('a_3');
  expect(await runToEnd('a_3')).toBe('completed');
});
