import { getRecordByteRange, MEDIA_RECORD_PLAIN_BYTES } from '@/crypto/attachment-records';
import { base64ToBytes } from '@/crypto/encoding';
import { decryptRecord } from '@/crypto/record-cipher';
import type { MessageAttachment } from '@/model/contents/attachments';
import { isOver } from '@/tools/is-over';
import { readFinalAttachmentBytes, readStreamDownloadBytes, streamDownloadSize } from './cache';

/**
 * How far ahead of a running download a record is awaited instead of fetched, and for how long while the
 * download stalls.
 */
const WHILE_PLAYING = { aheadBytes: 8 * 1024 * 1024, stalledMs: 8000 };
const WHILE_SILENT = { aheadBytes: 1024 * 1024, stalledMs: 500 };
const LOOK_MS = 150;
/** A record that takes longer comes over a slow connection. */
const SLOW_MS = 1000;
/**
 * How long a fetch continues without a player: after a short seek, players often request what is already on
 * its way.
 */
const RETURN_MS = 1000;
/** Retries while offline. Players give up after a few failures, and the user would lose their position. */
const RETRY_MS = 1000;
const RETRY_FOR_MS = 60_000;
const RECORDS_PER_FETCH = 4;
const MOST_FETCHED_RECORDS = 12;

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
  wasReached: boolean;
}

interface FetchedRecord {
  plain: Promise<Uint8Array>;
  /** True once all records before it in the same fetch have arrived. */
  isNext: boolean;
  /** All players that wait for this fetch: it stops when the last of them leaves. */
  gone: Set<AbortSignal>;
}

const isLeft = (gone: Set<AbortSignal>) => [...gone].every(({ aborted }) => aborted);

export const createAttachmentStream = (attachment: MessageAttachment, url: string): AttachmentStream => ({
  attachment,
  url,
  fetched: new Map(),
  growth: { size: 0, at: 0 },
  wasReached: false,
});

interface Reading {
  /** Aborted when the player closes its request. */
  gone: AbortSignal;
  isComing(): boolean;
  pauseDownload(): () => void;
  isSilent: boolean;
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

/** Returns the decrypted record from the fastest source; null once the player has left. */
export async function readRecord(stream: AttachmentStream, index: number, reading: Reading) {
  const begun = Date.now();
  while (!reading.gone.aborted) {
    try {
      const record = await beforeDownload(findRecord(stream, index, reading), reading);
      if (record) return record;
      await pause(LOOK_MS);
    } catch (error) {
      const isLineAway = error instanceof TypeError && stream.wasReached;
      if (!isLineAway || isOver(begun, RETRY_FOR_MS)) throw error;
      await pause(RETRY_MS);
    }
  }
  return null;
}

/**
 * Pauses the download while a record is slow to arrive. Otherwise half the bandwidth would go to data that is
 * not needed yet.
 */
async function beforeDownload<Found>(record: Promise<Found>, { gone, pauseDownload }: Reading) {
  const pauses: (() => void)[] = [];
  const goOn = () => {
    for (const end of pauses.splice(0)) end();
  };
  const watch = setInterval(() => {
    if (gone.aborted) goOn();
    else if (pauses.length === 0) pauses.push(pauseDownload());
  }, SLOW_MS);
  try {
    return await record;
  } finally {
    clearInterval(watch);
    goOn();
  }
}

/** Returns null if the download is about to deliver the record. */
async function findRecord(stream: AttachmentStream, index: number, { gone, isComing, isSilent }: Reading) {
  const { attachment, fetched } = stream;
  const { offset } = getRecordByteRange(index, attachment.plainSize);
  const { aheadBytes, stalledMs } = isSilent ? WHILE_SILENT : WHILE_PLAYING;
  const found = fetched.get(index);
  // If an abandoned fetch has to deliver other records first, a new fetch is faster.
  const ahead = found && !found.isNext && isLeft(found.gone) ? undefined : found;
  ahead?.gone.add(gone);
  const known = ahead?.plain ?? (await readFromDevice(attachment, index));
  if (known) return known;
  const size = streamDownloadSize(attachment.attachmentId);
  if (size !== stream.growth.size) stream.growth = { size, at: Date.now() };
  const isNear = size > 0 && offset <= size + aheadBytes;
  const isStalled = isOver(stream.growth.at, stalledMs);
  if (isNear && !isStalled && isComing()) return null;
  const record = await fetchRecords(stream, index, gone);
  stream.wasReached = true;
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
  const sealed = await readStreamDownloadBytes(attachmentId, offset, length).catch(() => null);
  return sealed && decryptRecord(sealed, base64ToBytes(keyB64), index);
}

/** Fetches a record and the ones after it. Each is available as soon as its own bytes have arrived. */
async function fetchRecords(
  { attachment, url, fetched }: AttachmentStream,
  first: number,
  player: AbortSignal,
) {
  const { keyB64, plainSize } = attachment;
  const count = Math.ceil(plainSize / MEDIA_RECORD_PLAIN_BYTES);
  const last = Math.min(count, first + RECORDS_PER_FETCH) - 1;
  const end = getRecordByteRange(last, plainSize);
  const start = getRecordByteRange(first, plainSize).offset;
  const gone = new Set([player]);
  const body = fetchRange(url, [start, end.offset + end.length - 1], gone);
  const key = base64ToBytes(keyB64);

  let sealed: Promise<unknown> = body;
  for (let index = first; index <= last; index++) {
    const { length } = getRecordByteRange(index, plainSize);
    const bytes = sealed.then(async () => {
      record.isNext = true;
      if (!fetched.has(index)) fetched.set(index, record); // the fetch that replaced it was dropped after a seek back
      return (await body).take(length);
    });
    const opened = bytes.then((taken) => decryptRecord(taken, key, index));
    const record = { plain: opened, isNext: index === first, gone };
    fetched.delete(index); // inserted again as the newest: the oldest are evicted first
    fetched.set(index, record);
    // The next player request retries. After a seek, another fetch may already be loading the record.
    opened.catch(() => fetched.get(index)?.plain === opened && fetched.delete(index));
    sealed = bytes;
  }
  sealed.then(async () => (await body).end()).catch(() => {}); // the error reaches whoever awaits the record
  for (const index of fetched.keys()) {
    if (fetched.size <= MOST_FETCHED_RECORDS) break;
    fetched.delete(index);
  }
  return fetched.get(first)!.plain;
}

/** Phones throw a different class for network errors. */
function lostLine(cause: unknown): never {
  throw new TypeError('Network request failed', { cause });
}

/** Both ends are inclusive. */
async function fetchRange(url: string, [start, end]: [number, number], gone: Set<AbortSignal>) {
  const response = await fetch(url, { headers: { Range: `bytes=${start}-${end}` } }).catch(lostLine);
  const isWhole = response.status === 200 && start === 0;
  if (!response.body || (response.status !== 206 && !isWhole)) {
    throw new Error(`media range fetch failed: ${response.status}`);
  }
  const reader = response.body.getReader();
  let rest = new Uint8Array();
  let leftAt: number | null = null;
  return {
    async take(length: number): Promise<Uint8Array> {
      const piece = new Uint8Array(length);
      for (let filled = 0; filled < length; ) {
        if (rest.length === 0) {
          leftAt = isLeft(gone) ? (leftAt ?? Date.now()) : null;
          if (leftAt !== null && isOver(leftAt, RETURN_MS)) {
            void reader.cancel();
            throw new Error('the player has abandoned the stream');
          }
          const { done, value } = await reader.read().catch(lostLine);
          if (done) throw new Error('media range fetch returned too little');
          rest = value;
        }
        const part = rest.subarray(0, length - filled);
        piece.set(part, filled);
        filled += part.length;
        rest = rest.subarray(part.length);
      }
      return piece;
    },
    /** Discards what a server sends beyond the range. */
    end: () => reader.cancel(),
  };
}
