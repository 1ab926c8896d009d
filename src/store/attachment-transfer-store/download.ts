import { getDownloadUrl, getStreamDownload } from '@/api/attachments-api';
import { perAccount } from '@/core/account-store';
import { digestPiece } from '@/crypto/record-cipher';
import {
  type CachedAttachment,
  chunkExists,
  DOWNLOAD_CHUNK_SIZE,
  deleteStreamDownload,
  finalizeDownload,
  finalizeStreamedDownload,
  getFinalAttachmentPathIfCached,
  streamDownloadFile,
} from '@/messaging/attachments/cache';
import { enforceDownloadCacheLimit } from '@/messaging/attachments/eviction';
import { rememberDownloadedFile } from '@/messaging/attachments/known-files';
import { downloadChunk, streamDownload } from '@/messaging/attachments/transfer-requests';
import { findStoredFile } from '@/platform/stored-files';
import { isOver } from '@/tools/is-over';
import {
  ensureMemorySpace,
  isStreamingEnabled,
  onStreamError,
  recordStreamProgress,
  runWithConcurrency,
  startRun,
  streamProgress,
  switchStreamOff,
  type TransferRun,
} from './engine';
import { linkDownloadToMessages } from './linked-messages';
import { updateTransfer } from './state';

const MAX_CONCURRENT_DOWNLOADS = 4;
const MAX_CONCURRENT_CHUNKS = 4;
const MAX_STREAM_ATTEMPTS = 2;
/** A partial stream older than this is discarded. */
const STALE_STREAM_MS = 15 * 60_000;

/** Running downloads, and those waiting for a slot. */
const accountSlots = perAccount(() => ({ used: 0, queue: [] as (() => void)[] }));

async function runInSlot(run: TransferRun, task: () => Promise<void>) {
  const slots = accountSlots();
  if (slots.used < MAX_CONCURRENT_DOWNLOADS) slots.used += 1;
  else await new Promise<void>((resolve) => slots.queue.push(resolve));
  try {
    run.throwIfCancelled();
    await task();
  } finally {
    const next = slots.queue.shift();
    if (next) next();
    else slots.used -= 1;
  }
}

export function runDownloadTransfer(attachment: CachedAttachment): Promise<void> {
  const { attachmentId } = attachment;
  void linkDownloadToMessages(attachment);
  return startRun(attachmentId, (run) => runInSlot(run, () => download(run, attachment)), 'download failed');
}

async function download(run: TransferRun, attachment: CachedAttachment) {
  const { size } = attachment;
  const finish = () =>
    updateTransfer(run.id, { status: 'completed', completedBytes: size, totalBytes: size });
  if (await getFinalAttachmentPathIfCached(attachment)) return finish();
  // The encrypted file, then the decrypted one beside it.
  await ensureMemorySpace(size + attachment.plainSize);
  // Starts the decryption worker early, as a player may need it before the download is complete. Errors
  // surface when the worker is used.
  digestPiece(new Uint8Array()).catch(() => {});
  const canStream = isStreamingEnabled();
  if (canStream && (await tryStreamDownload(run, attachment))) {
    await resetProgressOnFailure(run, finalizeStreamedDownload(attachment));
  } else {
    await fetchChunks(run, attachment);
    // Only after the chunks have arrived: if the sender gave a wrong size, they fail too, and the server may
    // still support streams.
    if (canStream) switchStreamOff('a file could only be downloaded in chunks');
  }
  finish();
  void rememberDownloadedFile(attachment);
  enforceDownloadCacheLimit().catch(() => {}); // the next download tries again
}

/**
 * Resets the progress if decryption fails: the downloaded bytes are then deleted, unless the device is full.
 * If they are still there, the next attempt counts them again.
 */
async function resetProgressOnFailure(run: TransferRun, decryption: Promise<void>) {
  await decryption.catch((error) => {
    updateTransfer(run.id, { completedBytes: 0 });
    throw error;
  });
}

/** Returns false when the file could not be streamed. */
async function tryStreamDownload(run: TransferRun, attachment: CachedAttachment): Promise<boolean> {
  const target = await getStreamDownload(run.id);
  if (!target) return false;
  const partialFile = findStoredFile(streamDownloadFile(run.id));
  const isStale = partialFile !== null && isOver(partialFile.changedAt, STALE_STREAM_MS);
  if (isStale) await deleteStreamDownload(run.id);
  const completedBytes = isStale ? 0 : (partialFile?.size ?? 0);
  recordStreamProgress(run.id, completedBytes);
  updateTransfer(run.id, { completedBytes, totalBytes: attachment.size });
  const onProgress = streamProgress(run.id);
  for (let attempts = 0; attempts < MAX_STREAM_ATTEMPTS; attempts++) {
    run.throwIfCancelled();
    try {
      await streamDownload(target.url, attachment, { onProgress, signal: run.signal });
      return true;
    } catch (error) {
      onStreamError(run, error);
    }
  }
  return false;
}

async function fetchChunks(run: TransferRun, attachment: CachedAttachment) {
  const { size } = attachment;
  const count = Math.max(1, Math.ceil(size / DOWNLOAD_CHUNK_SIZE));
  const chunks = Array.from({ length: count }, (_, index) => ({
    index,
    start: index * DOWNLOAD_CHUNK_SIZE,
    end: Math.min((index + 1) * DOWNLOAD_CHUNK_SIZE, size),
  }));
  const missing = chunks.filter(({ index, end, start }) => end > start && !chunkExists(run.id, index, size));
  let completedBytes = size - missing.reduce((sum, { start, end }) => sum + end - start, 0);
  updateTransfer(run.id, { completedBytes, totalBytes: size });
  if (missing.length > 0) {
    const url = await getDownloadUrl(run.id);
    await runWithConcurrency(missing, MAX_CONCURRENT_CHUNKS, async ({ index, start, end }) => {
      run.throwIfCancelled();
      await downloadChunk(url, run.id, index, [start, end], run.signal);
      await deleteStreamDownload(run.id); // not earlier: the chunked download might have failed as well
      completedBytes += end - start;
      updateTransfer(run.id, { completedBytes });
    });
  }
  await resetProgressOnFailure(run, finalizeDownload(attachment, count));
}
