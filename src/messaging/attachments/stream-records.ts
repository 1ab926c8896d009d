import { getRecordByteRange, MEDIA_RECORD_PLAIN_BYTES } from '@/crypto/attachment-records';
import { base64ToBytes } from '@/crypto/encoding';
import { decryptRecord } from '@/crypto/record-cipher';
import type { MessageAttachment } from '@/model/contents/attachments';
import { isOver } from '@/tools/is-over';
import { readFinalAttachmentBytes, readStreamDownloadBytes, streamDownloadSize } from './cache';

/**
 * A record at most this far ahead of the running download is awaited instead of fetched, unless the download
 * has stalled for this long.
 */
const WHILE_PLAYING = { aheadBytes: 8 * 1024 * 1024, stalledMs: 8000 };
const WHILE_STARTING = { aheadBytes: 1024 * 1024, stalledMs: 500 };
const POLL_MS = 150;
/** A record that takes longer comes over a slow connection. */
const SLOW_RECORD_MS = 1000;
/**
 * How long a fetch continues without a player: after a short seek, players often request what is already on
 * its way.
 */
const ABANDONED_FETCH_MS = 1000;
/** Retries while offline. Players give up after a few failures, and the user would lose their position. */
const RETRY_MS = 1000;
const RETRY_FOR_MS = 60_000;
const RECORDS_PER_FETCH = 4;
const MAX_FETCHED_RECORDS = 12;

/** A file that is played while it downloads. */
export interface AttachmentStream {
  attachment: MessageAttachment;
  /** The URL of the encrypted bytes. */
  url: string;
  /** Decrypted records that were fetched ahead of the download, oldest first. */
  fetched: Map<number, FetchedRecord>;
  /** The size of the download when it last grew, and the time. */
  growth: { size: number; at: number };
  /** True once the storage has responded: later failures are connection errors. */
  hasResponded: boolean;
}

interface FetchedRecord {
  plain: Promise<Uint8Array>;
  /** True once all records before it in the same fetch have arrived. */
  isNext: boolean;
  /** All players that wait for this fetch: it stops when the last of them leaves. */
  players: Set<AbortSignal>;
}

const isAbandoned = (players: Set<AbortSignal>) => [...players].every(({ aborted }) => aborted);

export const createAttachmentStream = (attachment: MessageAttachment, url: string): AttachmentStream => ({
  attachment,
  url,
  fetched: new Map(),
  growth: { size: 0, at: 0 },
  hasResponded: false,
});

interface ReadOptions {
  /** Aborted when the player closes its request. */
  signal: AbortSignal;
  isDownloading(): boolean;
  pauseDownload(): () => void;
  isStarting: boolean;
}

const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Returns the decrypted record from the fastest source; null once the player has left. */
export async function readRecord(stream: AttachmentStream, index: number, options: ReadOptions) {
  const startedAt = Date.now();
  while (!options.signal.aborted) {
    try {
      const record = await prioritizeOverDownload(findRecord(stream, index, options), options);
      if (record) return record;
      await wait(POLL_MS);
    } catch (error) {
      const isConnectionLost = error instanceof TypeError && stream.hasResponded;
      if (!isConnectionLost || isOver(startedAt, RETRY_FOR_MS)) throw error;
      await wait(RETRY_MS);
    }
  }
  return null;
}

/**
 * Pauses the download while a record is slow to arrive. Otherwise half the bandwidth would go to data that is
 * not needed yet.
 */
async function prioritizeOverDownload<Value>(record: Promise<Value>, { signal, pauseDownload }: ReadOptions) {
  const resumeCallbacks: (() => void)[] = [];
  const resumeDownload = () => {
    for (const resume of resumeCallbacks.splice(0)) resume();
  };
  const timer = setInterval(() => {
    if (signal.aborted) resumeDownload();
    else if (resumeCallbacks.length === 0) resumeCallbacks.push(pauseDownload());
  }, SLOW_RECORD_MS);
  try {
    return await record;
  } finally {
    clearInterval(timer);
    resumeDownload();
  }
}

/** Returns null if the download is about to deliver the record. */
async function findRecord(
  stream: AttachmentStream,
  index: number,
  { signal, isDownloading, isStarting }: ReadOptions,
) {
  const { attachment, fetched } = stream;
  const { offset } = getRecordByteRange(index, attachment.plainSize);
  const { aheadBytes, stalledMs } = isStarting ? WHILE_STARTING : WHILE_PLAYING;
  let fetchedRecord = fetched.get(index);
  // If an abandoned fetch has to deliver other records first, a new fetch is faster.
  if (fetchedRecord && !fetchedRecord.isNext && isAbandoned(fetchedRecord.players)) fetchedRecord = undefined;
  fetchedRecord?.players.add(signal);
  const available = fetchedRecord?.plain ?? (await readFromDevice(attachment, index));
  if (available) return available;
  const size = streamDownloadSize(attachment.attachmentId);
  if (size !== stream.growth.size) stream.growth = { size, at: Date.now() };
  const isNear = size > 0 && offset <= size + aheadBytes;
  const isStalled = isOver(stream.growth.at, stalledMs);
  if (isNear && !isStalled && isDownloading()) return null;
  const record = await fetchRecords(stream, index, signal);
  stream.hasResponded = true;
  return record;
}

async function readFromDevice(attachment: MessageAttachment, index: number): Promise<Uint8Array | null> {
  const { attachmentId, keyB64, plainSize } = attachment;
  const { offset, length } = getRecordByteRange(index, plainSize);
  // The file may be deleted or moved into place while it is read; the bytes then come from elsewhere.
  const plain = await readFinalAttachmentBytes(
    attachment,
    index * MEDIA_RECORD_PLAIN_BYTES,
    MEDIA_RECORD_PLAIN_BYTES,
  ).catch(() => null);
  if (plain?.length) return plain;
  const encrypted = await readStreamDownloadBytes(attachmentId, offset, length).catch(() => null);
  return encrypted && decryptRecord(encrypted, base64ToBytes(keyB64), index);
}

/** Fetches a record and the ones after it. Each is available as soon as its own bytes have arrived. */
async function fetchRecords(
  { attachment, url, fetched }: AttachmentStream,
  first: number,
  player: AbortSignal,
) {
  const { keyB64, plainSize } = attachment;
  const recordCount = Math.ceil(plainSize / MEDIA_RECORD_PLAIN_BYTES);
  const last = Math.min(recordCount, first + RECORDS_PER_FETCH) - 1;
  const firstRange = getRecordByteRange(first, plainSize);
  const lastRange = getRecordByteRange(last, plainSize);
  const players = new Set([player]);
  const body = fetchRange(url, [firstRange.offset, lastRange.offset + lastRange.length - 1], players);
  const key = base64ToBytes(keyB64);

  let previous: Promise<unknown> = body;
  for (let index = first; index <= last; index++) {
    const { length } = getRecordByteRange(index, plainSize);
    const bytes = previous.then(async () => {
      record.isNext = true;
      // Adds the record again if a newer fetch had replaced it and then failed.
      if (!fetched.has(index)) fetched.set(index, record);
      return (await body).take(length);
    });
    const decrypted = bytes.then((encrypted) => decryptRecord(encrypted, key, index));
    const record = { plain: decrypted, isNext: index === first, players };
    fetched.delete(index); // inserted again as the newest: the oldest are evicted first
    fetched.set(index, record);
    // Removes a record that failed, so that the next player request fetches it again. After a seek, another
    // fetch may already be loading it.
    decrypted.catch(() => {
      if (fetched.get(index)?.plain === decrypted) fetched.delete(index);
    });
    previous = bytes;
  }
  // The error reaches the callers that await the record.
  previous.then(async () => (await body).end()).catch(() => {});
  for (const index of fetched.keys()) {
    if (fetched.size <= MAX_FETCHED_RECORDS) break;
    fetched.delete(index);
  }
  return fetched.get(first)!.plain;
}

/** Phones throw a different class for network errors. */
function throwNetworkError(cause: unknown): never {
  throw new TypeError('Network request failed', { cause });
}

/** Both ends are inclusive. */
async function fetchRange(url: string, [start, end]: [number, number], players: Set<AbortSignal>) {
  const response = await fetch(url, { headers: { Range: `bytes=${start}-${end}` } }).catch(throwNetworkError);
  const isFullResponse = response.status === 200 && start === 0;
  if (!response.body || (response.status !== 206 && !isFullResponse)) {
    throw new Error(`media range fetch failed: ${response.status}`);
  }
  const reader = response.body.getReader();
  let buffered = new Uint8Array();
  let abandonedAt: number | null = null;
  return {
    async take(length: number): Promise<Uint8Array> {
      const piece = new Uint8Array(length);
      for (let filled = 0; filled < length; ) {
        if (buffered.length === 0) {
          abandonedAt = isAbandoned(players) ? (abandonedAt ?? Date.now()) : null;
          if (abandonedAt !== null && isOver(abandonedAt, ABANDONED_FETCH_MS)) {
            void reader.cancel();
            throw new Error('the player has abandoned the stream');
          }
          const { done, value } = await reader.read().catch(throwNetworkError);
          if (done) throw new Error('media range fetch returned too little');
          buffered = value;
        }
        const part = buffered.subarray(0, length - filled);
        piece.set(part, filled);
        filled += part.length;
        buffered = buffered.subarray(part.length);
      }
      return piece;
    },
    /** Discards what a server sends beyond the range. */
    end: () => reader.cancel(),
  };
}
