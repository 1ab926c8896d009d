import { joinBytes } from '@/crypto/encoding';
import { abortIfStalled } from '@/platform/abort-stalled';
import {
  downloadStoredFile,
  findStoredFile,
  openStoredFile,
  uploadStoredFile,
} from '@/platform/stored-files';
import type { TransferOptions } from '@/platform/stored-files-types';
import {
  type CachedAttachment,
  chunkFile,
  deleteStreamDownload,
  streamDownloadFile,
  uploadCacheFile,
} from './cache';

/* These requests go directly to the storage URLs that the server hands out, without our token and headers. */

export class StreamHttpError extends Error {
  override name = 'StreamHttpError';
  readonly status: number;

  constructor(method: 'HEAD' | 'PUT' | 'GET', status: number) {
    super(`stream ${method} failed: ${status}`);
    this.status = status;
  }
}

const isSuccess = (status: number) => status >= 200 && status < 300;

/** Returns whether the storage refuses the request only for now. */
const isBusy = (status: number) => status === 429 || status === 503;

type ProgressOptions = Pick<TransferOptions, 'onProgress' | 'signal'>;

/** Returns how many contiguous bytes the server has from the start. */
export async function streamUploadOffset(url: string, signal?: AbortSignal): Promise<number> {
  const { status, headers } = await fetch(url, { method: 'HEAD', signal });
  if (!isSuccess(status)) throw new StreamHttpError('HEAD', status);
  const offset = headers.get('Upload-Offset') ?? '';
  return /^\d+$/.test(offset) ? Number(offset) : 0;
}

/** Uploads the encrypted bytes from `start` up to `end`. Progress counts only what this request has sent. */
export async function streamUpload(
  url: string,
  transferId: string,
  [start, end]: [number, number],
  totalBytes: number,
  options: ProgressOptions = {},
): Promise<void> {
  if (start >= end) return;
  const headers = {
    'Content-Type': 'application/octet-stream',
    'Content-Range': `bytes ${start}-${end - 1}/${totalBytes}`,
  };
  const status = await uploadStoredFile(url, uploadCacheFile(transferId), [start, end], {
    headers,
    ...options,
  });
  if (!isSuccess(status)) throw new StreamHttpError('PUT', status);
}

/** Downloads the missing rest of an encrypted file. Progress counts all bytes on the device. */
export async function streamDownload(
  url: string,
  { attachmentId, size }: Pick<CachedAttachment, 'attachmentId' | 'size'>,
  { onProgress, signal }: ProgressOptions = {},
): Promise<void> {
  const path = streamDownloadFile(attachmentId);
  const resumedFrom = findStoredFile(path)?.size ?? 0;
  if (resumedFrom < size) {
    const status = await downloadStoredFile(url, path, resumedFrom, {
      headers: resumedFrom > 0 ? { Range: `bytes=${resumedFrom}-` } : {},
      onProgress: (bytes) => onProgress?.(resumedFrom + bytes),
      signal,
    });
    if (!isSuccess(status)) throw new StreamHttpError('GET', status);
  } else if (size === 0) {
    await (await openStoredFile(path)).close();
  }
  const receivedBytes = findStoredFile(path)?.size ?? 0;
  if (receivedBytes === size) return;
  await deleteStreamDownload(attachmentId);
  throw new Error(`stream download has ${receivedBytes} bytes, expected ${size}`);
}

/** Uploads the whole file in one request. */
export async function uploadWhole(
  url: string,
  transferId: string,
  options: ProgressOptions = {},
): Promise<void> {
  const path = uploadCacheFile(transferId);
  const status = await uploadStoredFile(url, path, [0, findStoredFile(path)?.size ?? 0], options);
  if (!isSuccess(status)) throw new Error(`upload PUT failed: ${status}`);
}

export async function uploadPart(
  url: string,
  transferId: string,
  offset: number,
  length: number,
  options: ProgressOptions = {},
): Promise<void> {
  const status = await uploadStoredFile(url, uploadCacheFile(transferId), [offset, offset + length], options);
  if (!isSuccess(status)) throw new Error(`part PUT failed: ${status}`);
}

async function readAll(body: ReadableStream<Uint8Array>, onData: () => void): Promise<Uint8Array> {
  const reader = body.getReader();
  const pieces: Uint8Array[] = [];
  for (;;) {
    onData();
    const { done, value } = await reader.read().catch((error) => {
      throw new Error(`network failure: ${error}`); // phones word it in many ways
    });
    if (done) return joinBytes(...pieces);
    pieces.push(value);
  }
}

/** Downloads the encrypted bytes from `start` up to `end` as a separate chunk. */
export async function downloadChunk(
  url: string,
  attachmentId: string,
  index: number,
  [start, end]: [number, number],
  signal?: AbortSignal,
): Promise<void> {
  const bytes = await abortIfStalled(signal, async (fetchSignal, noteData) => {
    const headers = { Range: `bytes=${start}-${end - 1}` };
    const { status, body } = await fetch(url, { headers, signal: fetchSignal });
    if (isBusy(status)) throw new Error(`range GET failed: ${status}`);
    if (status !== 206 || !body) {
      throw new Error(`range GET failed: expected 206 Partial Content, got ${status}`);
    }
    return readAll(body, noteData);
  });
  if (bytes.length !== end - start) {
    throw new Error(`range GET returned ${bytes.length} bytes, expected ${end - start}`);
  }
  const chunk = await openStoredFile(chunkFile(attachmentId, index));
  try {
    await chunk.write(0, bytes);
  } finally {
    await chunk.close();
  }
}
