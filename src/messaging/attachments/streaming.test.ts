import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { getStreamDownload } from '@/api/attachments-api';
import {
  ciphertextSize,
  encryptCipherRecord,
  getRecordByteRange,
  MEDIA_RECORD_PLAIN_BYTES,
} from '@/crypto/attachment-records';
import { bytesToBase64, joinBytes } from '@/crypto/encoding';
import type { MessageAttachment } from '@/model/contents/attachments';
import { parseRange } from '@/platform/media-range';
import { deleteStoredFile, openStoredFile } from '@/platform/stored-files';
import { finalAttachmentPath, streamDownloadFile } from './cache';
import { createAttachmentStream, readRecord } from './stream-records';
import { canStreamAttachment, setDownloadController, startStreaming, stopStreaming } from './streaming';

vi.mock('@/api/attachments-api', () => ({ getStreamDownload: vi.fn() }));

const SIZE = 6 * MEDIA_RECORD_PLAIN_BYTES + 1000;
const key = new Uint8Array(32).fill(7);
const plain = Uint8Array.from({ length: SIZE }, (_, index) => (index * 31) % 251);
const encrypted = joinBytes(
  ...Array.from({ length: 7 }, (_, index) => {
    const start = index * MEDIA_RECORD_PLAIN_BYTES;
    return encryptCipherRecord(plain.subarray(start, start + MEDIA_RECORD_PLAIN_BYTES), key, index);
  }),
);
const song: MessageAttachment = {
  attachmentId: 'song-1',
  keyB64: bytesToBase64(key),
  name: 'Ночь/1?\ud800.mp3',
  mime: 'audio/mpeg',
  size: ciphertextSize(SIZE),
  plainSize: SIZE,
};

const ranges: string[] = [];
let damagedOffset = -1;
let isStorageOffline = false;
/**
 * When set, the storage responds slowly after the first record, and calls this once the connection closes.
 */
let onAbandoned: (() => void) | null = null;
const storage = createServer((request, response) => {
  if (isStorageOffline) return request.destroy();
  const { rangeStart = 0, rangeEnd = encrypted.length - 1 } = parseRange(request.headers.range);
  ranges.push(`${rangeStart}-${rangeEnd}`);
  const bytes = encrypted.slice(rangeStart, rangeEnd + 1);
  if (damagedOffset >= rangeStart && damagedOffset <= rangeEnd) bytes[damagedOffset - rangeStart]! ^= 1;
  response.writeHead(206);
  if (!onAbandoned) return response.end(bytes);
  response.write(bytes.subarray(0, MIB + 100));
  const interval = setInterval(() => response.write('.'), 10);
  response.on('close', () => clearInterval(interval)).on('close', onAbandoned);
});
await new Promise<void>((resolve) => void storage.listen(0, '127.0.0.1', resolve));
const url = `http://127.0.0.1:${(storage.address() as AddressInfo).port}/`;

const running = new Set<string>();
const ensure = vi.fn();
setDownloadController({ isDownloading: (id) => running.has(id), ensure, pause: () => () => {} });

beforeEach(async () => {
  vi.mocked(getStreamDownload).mockReset().mockResolvedValue({ url });
  ranges.length = 0;
  damagedOffset = -1;
  running.clear();
  await deleteStoredFile('attachments');
});
afterAll(() => void storage.close());

/** Returns what a player receives. */
async function play(streamUrl: string | null, range?: string, method = 'GET') {
  const response = await fetch(streamUrl!, { method, headers: range ? { Range: range } : {} });
  const bytes = await response.bytes().catch(() => null);
  return { status: response.status, headers: response.headers, bytes };
}

async function writeFile(path: string, bytes: Uint8Array) {
  const file = await openStoredFile(path);
  await file.write(0, bytes);
  await file.close();
}

const MIB = MEDIA_RECORD_PLAIN_BYTES;
test.each([
  [undefined, 200, 0, SIZE],
  ['bytes=0-', 206, 0, SIZE],
  [`bytes=${MIB - 5}-${2 * MIB + 4}`, 206, MIB - 5, 2 * MIB + 5],
  [`bytes=${5 * MIB}-${SIZE + 9}`, 206, 5 * MIB, SIZE],
  ['bytes=-10', 206, SIZE - 10, SIZE],
  [`bytes=-${SIZE + 1}`, 206, 0, SIZE],
  [`bytes=${SIZE}-`, 416, 0, 0],
  ['bytes=9-8', 416, 0, 0],
])(
  'a player whose Range header is %s gets status %i and the bytes from %i up to %i',
  async (range, status, start, end) => {
    const streamUrl = await startStreaming(song);
    const response = await play(streamUrl, range);
    expect(response.status).toBe(status);
    expect(response.headers.get('Content-Length')).toBe(String(end - start));
    const contentRanges = new Map([
      [206, `bytes ${start}-${end - 1}/${SIZE}`],
      [416, `bytes */${SIZE}`],
    ]);
    expect(response.headers.get('Content-Range')).toBe(contentRanges.get(status) ?? null);
    expect(Buffer.compare(response.bytes!, plain.subarray(start, end))).toBe(0);
    stopStreaming(song.attachmentId);
  },
);

test('opening a stream starts the download, and its URL works until the last player stops', async () => {
  const streamUrl = await startStreaming(song);
  expect(await startStreaming(song)).toBe(streamUrl);
  expect(ensure).toHaveBeenCalledWith(song);
  stopStreaming(song.attachmentId);
  const head = await play(streamUrl, undefined, 'HEAD');
  expect([head.status, head.headers.get('Content-Length')]).toEqual([200, String(SIZE)]);
  stopStreaming(song.attachmentId);
  expect((await play(streamUrl)).status).toBe(404);
});

test('data on the device is not fetched again, and records that the download is about to deliver are awaited', async () => {
  const streamUrl = await startStreaming(song);
  running.add(song.attachmentId);
  await writeFile(streamDownloadFile(song.attachmentId), encrypted.slice(0, 2 * MIB));
  const played: Uint8Array[] = [];
  const reader = (await fetch(streamUrl!)).body!.getReader();
  const playUntil = async (length: number) => {
    while (joinBytes(...played).length < length) played.push((await reader.read()).value!);
  };
  await playUntil(MIB);
  await writeFile(streamDownloadFile(song.attachmentId), encrypted.slice(0, 4 * MIB));
  await playUntil(3 * MIB);
  await writeFile(finalAttachmentPath(song), plain);
  await playUntil(SIZE);
  expect(Buffer.compare(joinBytes(...played), plain)).toBe(0);
  expect(ranges).toEqual([]);
  expect(canStreamAttachment(song)).toBe(false);
  stopStreaming(song.attachmentId);
});

test('a stalled download does not keep players waiting', async () => {
  running.add(song.attachmentId);
  await writeFile(streamDownloadFile(song.attachmentId), encrypted.slice(0, 1000));
  const streamUrl = await startStreaming(song);
  const startedAt = Date.now();
  expect((await play(streamUrl, `bytes=0-${MIB - 1}`)).bytes).toHaveLength(MIB);
  expect((await play(streamUrl, `bytes=${4 * MIB}-${5 * MIB - 1}`)).bytes).toHaveLength(MIB);
  expect(Date.now() - startedAt).toBeLessThan(8000); // how long a player waits for a running download
  stopStreaming(song.attachmentId);
});

test('parallel players share a fetch; a damaged record ends the response and can be fetched again later', async () => {
  const streamUrl = await startStreaming(song);
  const secondRecord = `bytes=${MIB}-${2 * MIB}`;
  await Promise.all([play(streamUrl, secondRecord), play(streamUrl, secondRecord)]);
  expect(ranges).toHaveLength(1);

  damagedOffset = getRecordByteRange(6, SIZE).offset + 500;
  const lastRecord = `bytes=${6 * MIB}-`;
  expect((await play(streamUrl, lastRecord)).bytes).toBeNull();
  damagedOffset = -1;
  expect((await play(streamUrl, lastRecord)).bytes).toHaveLength(1000);
  stopStreaming(song.attachmentId);
});

test('a fetch stops when its player closes the request', async () => {
  const streamUrl = await startStreaming(song);
  onAbandoned = vi.fn();
  const player = new AbortController();
  const { body } = await fetch(streamUrl!, { signal: player.signal });
  await body!.getReader().read();
  expect(onAbandoned).not.toHaveBeenCalled();
  player.abort();
  await vi.waitFor(() => expect(onAbandoned).toHaveBeenCalledOnce());
  onAbandoned = null;
  stopStreaming(song.attachmentId);
});

test('a seek ahead does not wait for an abandoned fetch, and a seek back reuses the rest of it', async () => {
  const writers: WritableStreamDefaultWriter<Uint8Array>[] = [];
  vi.stubGlobal('fetch', async () => {
    const { readable, writable } = new TransformStream<Uint8Array>();
    writers.push(writable.getWriter());
    return new Response(readable, { status: 206 });
  });
  const stream = createAttachmentStream(song, url);
  const read = (index: number, { signal }: AbortController) =>
    readRecord(stream, index, {
      signal,
      isDownloading: () => false,
      pauseDownload: () => () => {},
      isStarting: true,
    });
  const waitForRequests = (times: number) => vi.waitFor(() => expect(writers).toHaveLength(times));
  const [start, ahead, back] = [new AbortController(), new AbortController(), new AbortController()];

  const first = read(0, start);
  await waitForRequests(1);
  void writers[0]!.write(encrypted.slice(0, 2 * MIB));
  await first;
  start.abort();
  const seek = read(3, ahead).catch(() => 'abandoned');
  await waitForRequests(2);
  ahead.abort();
  await writers[1]!.write(encrypted.slice(0, 1));
  const next = read(1, back);
  void writers[0]!.write(encrypted.slice(2 * MIB, 3 * MIB));
  expect(await next).toHaveLength(MIB);
  await new Promise((resolve) => setTimeout(resolve, 1100));
  void writers[1]!.write(encrypted.slice(0, 1));
  expect(await seek).toBe('abandoned');

  void writers[0]!.write(encrypted.slice(3 * MIB));
  for (const index of [2, 3]) expect(await read(index, back)).toHaveLength(MIB);
  expect(writers).toHaveLength(2);
  vi.unstubAllGlobals();
});

test('a seek back fetches nothing twice', async () => {
  const streamUrl = await startStreaming(song);
  const onAbandonedMock = vi.fn();
  onAbandoned = onAbandonedMock;
  const firstPlayer = new AbortController();
  const { body } = await fetch(streamUrl!, {
    headers: { Range: `bytes=${2 * MIB}-` },
    signal: firstPlayer.signal,
  });
  await body!.getReader().read();
  onAbandoned = null;
  await play(streamUrl, `bytes=${MIB}-${2 * MIB - 1}`);
  firstPlayer.abort();
  await vi.waitFor(() => expect(onAbandonedMock).toHaveBeenCalledOnce());
  await play(streamUrl, `bytes=${3 * MIB}-${4 * MIB - 1}`);
  expect(ranges).toHaveLength(2);
  stopStreaming(song.attachmentId);
});

test('after long playback, too, records fetched by a seek back are kept until they are played', async () => {
  const stream = createAttachmentStream(song, url);
  for (let index = 2; index < 14; index++) {
    const plain = Promise.resolve(new Uint8Array());
    stream.fetched.set(index, { plain, isNext: true, players: new Set() });
  }
  const { signal } = new AbortController();
  const options = { signal, isDownloading: () => false, pauseDownload: () => () => {}, isStarting: false };
  for (const index of [1, 2, 3, 4]) await readRecord(stream, index, options);
  expect(ranges).toHaveLength(1);
});

test('a player that loses the connection waits, and then receives the rest', async () => {
  const streamUrl = await startStreaming(song);
  const originalFetch = fetch;
  const rejectAsOnPhones = (error: Error) => Promise.reject(new Error(`fetch failed: ${error.message}`));
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) =>
    originalFetch(...request).catch(rejectAsOnPhones),
  );
  await play(streamUrl, 'bytes=0-9');
  isStorageOffline = true;
  const rest = play(streamUrl, `bytes=${6 * MIB}-`);
  await new Promise((resolve) => setTimeout(resolve, 200));
  isStorageOffline = false;
  expect((await rest).bytes).toHaveLength(1000);
  vi.unstubAllGlobals();
  stopStreaming(song.attachmentId);
});

test.each([
  ['an image', { mime: 'image/png' }],
  ['a file of unknown length', { plainSize: 0 }],
  ['a forged id', { attachmentId: '../song' }],
])('%s cannot be streamed', async (_what, changes) => {
  expect(await startStreaming({ ...song, ...changes })).toBeNull();
  expect(getStreamDownload).not.toHaveBeenCalled();
});

test('a forged MIME type does not reach the headers, and nothing is streamed without a storage URL', async () => {
  const streamUrl = await startStreaming({ ...song, attachmentId: 'forged', mime: 'audio/mpeg\r\nX-Own: 1' });
  expect((await play(streamUrl, 'bytes=0-0')).headers.get('Content-Type')).toBe('application/octet-stream');
  vi.mocked(getStreamDownload).mockResolvedValue(null);
  expect(await startStreaming(song)).toBeNull();
});
