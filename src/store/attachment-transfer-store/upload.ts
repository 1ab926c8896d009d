import {
  type AttachmentSession,
  abortAttachment,
  completeAttachment,
  createAttachmentSession,
  getAttachmentStatus,
  getPartUrls,
  getStreamUpload,
} from '@/api/attachments-api';
import { perAccount } from '@/core/account-store';
import { ciphertextSize, generateFileKeyB64 } from '@/crypto/attachment-records';
import {
  deleteUploadCache,
  encryptToUploadCache,
  finalAttachmentPath,
  getUploadCacheSize,
  plainFileSize,
  storedFileQueue,
  unfinishedFile,
  uploadSourceFile,
} from '@/messaging/attachments/cache';
import {
  downloadRemoteForUpload,
  isRemoteUri,
  rememberKnownFile,
  reuseKnownAttachment,
} from '@/messaging/attachments/known-files';
import {
  streamUpload,
  streamUploadOffset,
  uploadPart,
  uploadWhole,
} from '@/messaging/attachments/transfer-requests';
import {
  areFilesInMemory,
  deleteStoredFile,
  getPersistentFileUri,
  importFile,
  isLeftoverCopy,
  moveStoredFile,
} from '@/platform/stored-files';
import { compressVideo } from '@/platform/video-compressor';
import { ApiError } from '@/session/api-client';
import type { AttachmentTransfer } from '@/storage/attachment-transfers';
import { isOver } from '@/tools/is-over';
import { withUnsavedWarning } from '../unsaved-work';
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
import { showCompressionProgress, transferOf, updateTransfer, waitUntilTransfer } from './state';

const MAX_CONCURRENT_PARTS = 4;
const MAX_CONCURRENT_STREAMS = 2;
const MAX_STREAM_ATTEMPTS = 2;
/** A session idle for this long is replaced by a new one. */
const IDLE_SESSION_MS = 15 * 60_000;

export function runUploadTransfer(id: string, { compress = false } = {}): Promise<void> {
  let shouldCompress = compress; // only once: a deferred attempt continues with what it has sent
  const prepareAndUpload = async (run: TransferRun) => {
    await copyPickedFile(run, isTemporaryUri);
    if (shouldCompress) await compressSource(run);
    shouldCompress = false;
    await copyPickedFile(run, isLeftoverCopy); // the phone's storage cleanup may delete it before it is sent
    await upload(run);
  };
  return startRun(id, prepareAndUpload, 'upload failed');
}

/** Returns the current record. A dismissed one ends its run. */
function requireTransfer(run: TransferRun): AttachmentTransfer {
  run.throwIfCancelled();
  const record = transferOf(run.id);
  if (!record) throw new Error('the transfer was dismissed');
  return record;
}

// The file

/** Returns whether a URI of a picked file may expire with the page or the app. */
export const isTemporaryUri = (uri: string) => /^(?:blob|content):/.test(uri);

/** Copies a file whose URI may expire. That includes web addresses: the site may remove the file. */
async function copyPickedFile(run: TransferRun, isShortLived: (uri: string) => boolean) {
  const { localUri, name } = requireTransfer(run);
  if (!localUri) return;
  let uri = isRemoteUri(localUri) ? await downloadRemoteForUpload(localUri, name) : localUri;
  if (isShortLived(uri)) {
    const copy = uploadSourceFile(run.id);
    await importFile(uri, copy);
    if (areFilesInMemory()) void withUnsavedWarning(waitUntilTransfer(run.id, isSentOrCancelled));
    uri = getPersistentFileUri(copy);
  }
  if (uri !== localUri) updateTransfer(run.id, { localUri: uri });
}

const isSentOrCancelled = (transfer: AttachmentTransfer | undefined) =>
  !transfer || ['completed', 'cancelled'].includes(transfer.status);

/** Compresses the video. If that fails or is cancelled, the original is sent. */
async function compressSource(run: TransferRun) {
  const { localUri, name } = requireTransfer(run);
  if (!localUri) return;
  showCompressionProgress(run.id, { stage: 'compressing', progress: 0 });
  let displayedPercent = 0;
  try {
    const compression = compressVideo(localUri, (progress) => {
      const percent = Math.round(progress * 100);
      if (percent === displayedPercent || run.signal.aborted) return;
      displayedPercent = percent;
      showCompressionProgress(run.id, { stage: 'compressing', progress: Math.min(1, Math.max(0, progress)) });
    }).catch(() => null);
    // The package can only cancel all videos at once, so an unwanted one is finished and cleaned up later.
    const compressed = await Promise.race([compression, waitUntilAborted(run.signal)]);
    run.throwIfCancelled();
    if (!compressed) return;
    const copy = uploadSourceFile(run.id);
    // Moved, not copied: if the app ended meanwhile, an incomplete video would be sent. The compressor writes to
    // the app's cache folder, where the stored files are, too.
    await moveStoredFile(compressed.slice(compressed.lastIndexOf('/') + 1), copy);
    const mp4Name = /\.mp4$/i.test(name) ? name : `${name.replace(/\.[^./]+$/, '')}.mp4`;
    updateTransfer(run.id, {
      localUri: getPersistentFileUri(copy),
      mime: 'video/mp4',
      name: mp4Name,
    });
  } finally {
    showCompressionProgress(run.id, null);
  }
}

const waitUntilAborted = (signal: AbortSignal) =>
  new Promise<null>((resolve) => signal.addEventListener('abort', () => resolve(null), { once: true }));

// The run

interface Source {
  uri: string;
  keyB64: string;
  plainSize: number;
  totalBytes: number;
}

async function upload(run: TransferRun) {
  const record = requireTransfer(run);
  const { localUri: uri, conversationId, name } = record;
  if (!uri) throw new Error('Source file not found');
  const plainSize = await plainFileSize(uri);
  const totalBytes = ciphertextSize(plainSize);

  if (!record.attachmentId && !record.keyB64) {
    run.throwIfCancelled();
    const reusable = await reuseKnownAttachment(uri, plainSize, conversationId);
    if (reusable) {
      run.throwIfCancelled();
      const reused = { uri, keyB64: reusable.keyB64, plainSize, totalBytes: reusable.size };
      await finishUpload(run, reused, reusable.attachmentId, name);
      return;
    }
  }

  // Each key encrypts one content: a file that has changed since gets a new key and a new session.
  const isSameFile = record.totalBytes === totalBytes && record.plainSize === plainSize;
  const source = {
    uri,
    plainSize,
    totalBytes,
    keyB64: (isSameFile && record.keyB64) || (await generateFileKeyB64()),
  };
  let attachmentId = isSameFile ? record.attachmentId : null;
  if (!isSameFile) {
    await deleteUploadCache(run.id);
    const { keyB64 } = source;
    updateTransfer(run.id, { keyB64, plainSize, totalBytes, attachmentId, completedBytes: 0 });
  } else if (attachmentId && isStreamingEnabled() && isOver(Date.parse(record.updatedAt), IDLE_SESSION_MS)) {
    await abortAttachment(attachmentId).catch(() => {}); // the server eventually cleans it up
    attachmentId = null;
    updateTransfer(run.id, { attachmentId, completedBytes: 0 });
  }

  const session = await openSession(run, attachmentId, conversationId, totalBytes);
  if (session !== 'completed') {
    await sendBytes(run, source, session);
    run.throwIfCancelled();
    await completeAttachment(session.attachmentId);
  }
  const sentId = session === 'completed' ? attachmentId! : session.attachmentId;
  const storedUri = await finishUpload(run, source, sentId, name);
  void rememberKnownFile(storedUri, plainSize, sentId, source.keyB64);
}

/**
 * Stores the file with the downloads, so that the user's own file is not fetched back to be displayed.
 * Returns its new location. Meanwhile its message may be sent and the transfer removed.
 */
async function finishUpload(
  run: TransferRun,
  source: Source,
  attachmentId: string,
  name: string,
): Promise<string> {
  const { uri, keyB64, plainSize, totalBytes } = source;
  const resultStored = updateTransfer(run.id, {
    status: 'completed',
    attachmentId,
    keyB64,
    totalBytes,
    completedBytes: totalBytes,
    plainSize,
  });
  const finalPath = finalAttachmentPath({ attachmentId, name });
  const sourceCopy = uploadSourceFile(run.id);
  const isOwnCopy = uri === getPersistentFileUri(sourceCopy); // otherwise it stays where others may need it
  const storeFile = async () => {
    await resultStored; // an upload without a result continues after a restart, and needs its source
    if (isOwnCopy) return moveStoredFile(sourceCopy, finalPath);
    await deleteUploadFiles(run.id); // nothing would delete them if the app ended while the file is copied
    const copy = unfinishedFile(attachmentId);
    await importFile(uri, copy).catch(async (error) => {
      await deleteStoredFile(copy);
      throw error;
    });
    await moveStoredFile(copy, finalPath); // only once complete: an existing file counts as downloaded
  };
  const isStored = await storedFileQueue(finalPath, storeFile).then(
    () => true,
    () => false, // downloaded when needed
  );
  if (isOwnCopy) await deleteUploadCache(run.id);
  return isOwnCopy && isStored ? getPersistentFileUri(finalPath) : uri;
}

const deleteSourceCopy = (id: string) => deleteStoredFile(uploadSourceFile(id)).catch(() => {});

/** Deletes the encrypted file and the copy of its source. */
export async function deleteUploadFiles(id: string) {
  await Promise.all([deleteUploadCache(id), deleteSourceCopy(id)]);
}

type Session = AttachmentSession & { uploadedParts: ReadonlySet<number> };

/** Sessions of small files by attachment: the server returns their upload URL only when it creates them. */
const accountSingleSessions = perAccount(() => new Map<string, Session>());

/**
 * Returns null if the server rejected the request, which calls for a new session. Rethrows a network error,
 * after which the old session may still be used.
 */
function nullIfRejected(error: unknown) {
  if (error instanceof ApiError) return null;
  throw error;
}

/** Returns the session of the last run if the server still has it, otherwise a new one. */
async function openSession(
  run: TransferRun,
  attachmentId: string | null,
  conversationId: string,
  totalBytes: number,
): Promise<Session | 'completed'> {
  const existing = attachmentId ? await getAttachmentStatus(attachmentId).catch(nullIfRejected) : null;
  if (existing?.status === 'COMPLETED') return 'completed';
  const { partSize, partCount, uploadedParts = [] } = existing ?? {};
  const isOpen = existing && existing.status !== 'ABORTED';
  const singleSessions = accountSingleSessions();
  const singleSession = singleSessions.get(attachmentId ?? '');
  if (isOpen && singleSession) return singleSession;
  if (isOpen && existing.uploadKind === 'MULTIPART' && partSize && partCount) {
    const parts = new Set(uploadedParts.map(({ partNumber }) => partNumber));
    return {
      attachmentId: attachmentId!,
      uploadKind: 'MULTIPART',
      partSize,
      partCount,
      uploadedParts: parts,
    };
  }
  run.throwIfCancelled();
  const created = await createAttachmentSession(conversationId, totalBytes);
  const session: Session = { ...created, uploadedParts: new Set() };
  if (session.uploadKind === 'SINGLE') singleSessions.set(session.attachmentId, session);
  updateTransfer(run.id, { attachmentId: session.attachmentId });
  return session;
}

async function sendBytes(run: TransferRun, source: Source, session: Session) {
  const canStream = isStreamingEnabled();
  if (canStream && (await tryStreamUpload(run, source, session.attachmentId))) return;
  run.throwIfCancelled();
  if (session.uploadKind === 'SINGLE') {
    // Another attempt starts over anyway, and the address expires.
    accountSingleSessions().delete(session.attachmentId);
    await ensureCacheEncrypted(run, source);
    await uploadWhole(session.singleUploadUrl, run.id, { signal: run.signal });
    updateTransfer(run.id, { completedBytes: source.totalBytes });
  } else {
    await sendParts(run, source, session);
  }
  if (canStream) switchStreamOff('a file could only be uploaded in parts');
}

// Encrypting while sending

const isCacheEncrypted = (run: TransferRun, { totalBytes }: Source) =>
  getUploadCacheSize(run.id) === totalBytes;

async function encryptToCache(
  run: TransferRun,
  { uri, keyB64, totalBytes }: Source,
  onProgress?: (bytes: number) => void,
) {
  await ensureMemorySpace(totalBytes);
  const { size } = await encryptToUploadCache(run.id, uri, {
    keyB64,
    onProgress(bytes) {
      run.throwIfCancelled();
      onProgress?.(bytes);
    },
  });
  if (size !== totalBytes) throw new Error(`encrypted cache size ${size} != expected ${totalBytes}`);
}

async function ensureCacheEncrypted(run: TransferRun, source: Source) {
  if (!isCacheEncrypted(run, source)) await encryptToCache(run, source);
}

/** Encrypts ahead, so that pieces can be sent as soon as their bytes are ready. */
function startEncryption(run: TransferRun, source: Source) {
  let encryptedBytes = isCacheEncrypted(run, source) ? source.totalBytes : 0;
  let waiters: { upTo: number; resolve(): void; reject(error: unknown): void }[] = [];
  let failure: { error: unknown } | null = null;
  const resolveWaiters = () => {
    for (const { resolve } of waiters.filter(({ upTo }) => upTo <= encryptedBytes)) resolve();
    waiters = waiters.filter(({ upTo }) => upTo > encryptedBytes);
  };
  const isAlreadyEncrypted = encryptedBytes > 0 || source.totalBytes === 0;
  const done = isAlreadyEncrypted
    ? Promise.resolve()
    : encryptToCache(run, source, (bytes) => {
        encryptedBytes = bytes;
        resolveWaiters();
      }).catch((error) => {
        failure = { error };
        for (const { reject } of waiters) reject(error);
        throw error;
      });
  done.catch(() => {}); // `sendPieces` reports it once the pieces have settled as well
  return {
    done,
    /** Resolves once this many bytes are encrypted. */
    waitForBytes: (upTo: number) =>
      new Promise<void>((resolve, reject) => {
        if (failure) reject(failure.error);
        else if (encryptedBytes >= upTo) resolve();
        else waiters.push({ upTo, resolve, reject });
      }),
  };
}

/** Sends pieces concurrently while the rest is still being encrypted. */
async function sendPieces<Piece extends { end: number }>(
  run: TransferRun,
  source: Source,
  pieces: Piece[],
  limit: number,
  send: (piece: Piece) => Promise<void>,
) {
  const encryption = startEncryption(run, source);
  const sending = runWithConcurrency(pieces, limit, async (piece) => {
    run.throwIfCancelled();
    await encryption.waitForBytes(piece.end);
    await send(piece);
  });
  const [encrypted, sent] = await Promise.allSettled([encryption.done, sending]);
  if (encrypted.status === 'rejected') throw encrypted.reason;
  if (sent.status === 'rejected') throw sent.reason;
}

// Streams and parts

/** Returns false when this server, or its storage, does not accept streams. */
async function tryStreamUpload(run: TransferRun, source: Source, attachmentId: string): Promise<boolean> {
  const onProgress = streamProgress(run.id);
  for (let attempts = 0; attempts < MAX_STREAM_ATTEMPTS; attempts++) {
    // On every attempt: the address expires during a long upload.
    const target = await getStreamUpload(attachmentId);
    if (!target) return false;
    run.throwIfCancelled();
    try {
      const offset = await streamUploadOffset(target.url, run.signal);
      if (recordStreamProgress(run.id, offset)) attempts = 0;
      updateTransfer(run.id, { completedBytes: offset });
      // Also splits what is left after a dropped connection: phones copy each piece before they send it.
      const partSize = target.uploadKind === 'MULTIPART' ? target.partSize : null;
      const pieceSize = partSize || source.totalBytes;
      await uploadFromOffset(run, source, target.url, offset, pieceSize, onProgress);
      updateTransfer(run.id, { completedBytes: source.totalBytes });
      return true;
    } catch (error) {
      onStreamError(run, error);
    }
  }
  return false;
}

async function uploadFromOffset(
  run: TransferRun,
  source: Source,
  url: string,
  offset: number,
  pieceSize: number,
  onProgress: (bytes: number) => void,
) {
  const { totalBytes } = source;
  const pieces: { start: number; end: number }[] = [];
  for (let start = offset, end: number; start < totalBytes; start = end) {
    const nextBoundary = start - (start % pieceSize) + pieceSize;
    end = Math.min(nextBoundary, totalBytes);
    pieces.push({ start, end });
  }
  // The server reports only the first gap: after a dropped connection, anything sent beyond it would be lost.
  const limit = offset > 0 || isCacheEncrypted(run, source) ? 1 : MAX_CONCURRENT_STREAMS;
  const sent = new Map<number, number>();
  await sendPieces(run, source, pieces, limit, ({ start, end }) =>
    streamUpload(url, run.id, [start, end], totalBytes, {
      signal: run.signal,
      onProgress(bytes) {
        sent.set(start, bytes);
        onProgress(offset + [...sent.values()].reduce((sum, piece) => sum + piece, 0));
      },
    }),
  );
}

async function sendParts(
  run: TransferRun,
  source: Source,
  { attachmentId, partSize, partCount, uploadedParts }: Session & { uploadKind: 'MULTIPART' },
) {
  const parts = Array.from({ length: partCount }, (_, index) => ({
    number: index + 1,
    start: index * partSize,
    end: Math.min((index + 1) * partSize, source.totalBytes),
  }));
  const missing = parts.filter(({ number }) => !uploadedParts.has(number));
  const missingBytes = missing.reduce((sum, { start, end }) => sum + end - start, 0);
  let completedBytes = source.totalBytes - missingBytes;
  updateTransfer(run.id, { completedBytes });
  const [first] = missing;
  if (!first) return;
  const urls = await getPartUrls(attachmentId, first.number, partCount);
  await sendPieces(run, source, missing, MAX_CONCURRENT_PARTS, async ({ number, start, end }) => {
    const url = urls.get(number);
    if (!url) throw new Error(`missing pre-signed URL for part ${number}`);
    await uploadPart(url, run.id, start, end - start, { signal: run.signal });
    completedBytes += end - start;
    updateTransfer(run.id, { completedBytes });
  });
}
