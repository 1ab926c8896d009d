import { getStreamDownload } from '@/api/attachments-api';
import { perAccountAndMode } from '@/core/account-store';
import { MEDIA_RECORD_PLAIN_BYTES } from '@/crypto/attachment-records';
import { isAttachmentId, type MessageAttachment } from '@/model/contents/attachments';
import {
  endMediaProxy,
  isMediaProxyAvailable,
  onMediaProxyClose,
  onMediaProxyRequest,
  respondMediaProxy,
  startMediaProxy,
  writeMediaProxy,
} from '@/platform/media-proxy';
import type { MediaProxyRequest } from '@/platform/media-proxy-types';
import { randomBytes } from '@/platform/random';
import { findStoredFile } from '@/platform/stored-files';
import { createDevLogger } from '@/tools/dev-logger';
import { finalAttachmentPath, getFinalAttachmentPathIfCachedSync } from './cache';
import { type AttachmentStream, createAttachmentStream, readRecord } from './stream-records';

/*
 * Players open encrypted audio and video before it is fully downloaded: they send requests to a proxy, and
 * the proxy forwards them here. The key stays in this process, and a URL stops working once its stream has
 * ended.
 */

const log = createDevLogger('streaming');

/** Playing a file also downloads it. */
interface Downloads {
  isDownloading(attachmentId: string): boolean;
  ensure(attachment: MessageAttachment): void;
  /** Pauses the download until the returned function is called. */
  pause(attachment: MessageAttachment): () => void;
}

let downloads: Downloads = { isDownloading: () => false, ensure() {}, pause: () => () => {} };

export function setDownloadController(controller: Downloads) {
  downloads = controller;
}

/** By the token in their URL. */
const openStreams = perAccountAndMode(() => new Map<string, AttachmentStream & { playerCount: number }>());

const findToken = (attachmentId: string) =>
  [...openStreams()].find(([, { attachment }]) => attachment.attachmentId === attachmentId)?.[0];

/** Returns whether an audio or video file can be played before it is downloaded. */
export function canStreamAttachment(attachment: MessageAttachment): boolean {
  const { attachmentId, mime, plainSize } = attachment;
  if (!isMediaProxyAvailable() || !isAttachmentId(attachmentId)) return false;
  if (!(plainSize > 0) || !/^(audio|video)\//.test(mime)) return false;
  return !getFinalAttachmentPathIfCachedSync(attachment) && !findStoredFile(finalAttachmentPath(attachment));
}

/** Returns a URL for players, valid until `stopStreaming`, or null if the file cannot be streamed now. */
export async function startStreaming(attachment: MessageAttachment): Promise<string | null> {
  if (!canStreamAttachment(attachment)) return null;
  const { attachmentId, name } = attachment;
  const streams = openStreams();
  const [target, origin] = await Promise.all([
    getStreamDownload(attachmentId).catch(() => null),
    startProxy().catch((error) => log('proxy did not start', { error: String(error) })),
  ]);
  if (!target?.url || !origin || streams !== openStreams()) return null;

  const token = findToken(attachmentId) ?? createToken();
  const stream = streams.get(token) ?? { ...createAttachmentStream(attachment, target.url), playerCount: 0 };
  streams.set(token, Object.assign(stream, { url: target.url, playerCount: stream.playerCount + 1 }));
  downloads.ensure(attachment);
  const fileName = name.replace(/[/\\?#\uD800-\uDFFF]/gu, '_') || 'media';
  return `${origin}/m/${token}/${encodeURIComponent(fileName)}`;
}

/** Call once for each player that has stopped. */
export function stopStreaming(attachmentId: string): void {
  const token = findToken(attachmentId);
  const stream = token && openStreams().get(token);
  if (!stream) return;
  stream.playerCount -= 1;
  if (stream.playerCount === 0) openStreams().delete(token);
}

const createToken = () => Array.from(randomBytes(16), (byte) => byte.toString(16).padStart(2, '0')).join('');

// Player requests

/** Open requests, each with the controller that aborts its work when the player leaves. */
const openRequests = new Map<string, AbortController>();
let isListening = false;

async function startProxy(): Promise<string> {
  const origin = await startMediaProxy();
  if (!isListening) {
    onMediaProxyClose((requestId) => {
      openRequests.get(requestId)?.abort();
      openRequests.delete(requestId);
    });
    onMediaProxyRequest(serve);
  }
  isListening = true;
  return origin;
}

async function serve(request: MediaProxyRequest) {
  const { requestId } = request;
  const controller = new AbortController();
  openRequests.set(requestId, controller);
  try {
    await respond(request, controller.signal);
  } catch (error) {
    // The player receives less than announced and requests the rest again.
    log('request failed', { error: String(error) });
  }
  if (openRequests.delete(requestId)) await endMediaProxy(requestId);
}

async function respond(request: MediaProxyRequest, signal: AbortSignal) {
  const { requestId, path, method } = request;
  const [, token = ''] = /^\/m\/([0-9a-f]+)\//.exec(path) ?? [];
  const stream = openStreams().get(token);
  if (!stream) return respondMediaProxy(requestId, 404, { 'Content-Length': '0' });

  const { attachmentId, mime, plainSize } = stream.attachment;
  const [start, last] = getRequestedRange(request, plainSize);
  if (start >= plainSize || start > last) {
    const headers = { 'Content-Range': `bytes */${plainSize}`, 'Content-Length': '0' };
    return respondMediaProxy(requestId, 416, headers);
  }
  const isPartial = request.rangeStart !== undefined;
  const isAccepted = await respondMediaProxy(requestId, isPartial ? 206 : 200, {
    // The sender chose the type, so it is untrusted.
    'Content-Type': /^[\w.+-]+\/[\w.+-]+$/.test(mime) ? mime : 'application/octet-stream',
    'Content-Length': String(last - start + 1),
    'Accept-Ranges': 'bytes',
    'Cache-Control': 'no-store',
    ...(isPartial && { 'Content-Range': `bytes ${start}-${last}/${plainSize}` }),
  });
  // Deleted if the player has left: then `serve` has no response to end.
  if (!isAccepted) return openRequests.delete(requestId);
  if (method === 'HEAD') return;

  const isDownloading = () => downloads.isDownloading(attachmentId);
  const pauseDownload = () => downloads.pause(stream.attachment);
  for (let position = start; position <= last; ) {
    const index = Math.floor(position / MEDIA_RECORD_PLAIN_BYTES);
    const recordStart = index * MEDIA_RECORD_PLAIN_BYTES;
    const plain = await readRecord(stream, index, {
      signal,
      isDownloading,
      pauseDownload,
      isStarting: position === start,
    });
    const piece = plain?.subarray(position - recordStart, last - recordStart + 1);
    if (!piece || !(await writeMediaProxy(requestId, piece))) return openRequests.delete(requestId);
    position += piece.length;
  }
}

/** Returns the first and last byte that a player requests. */
function getRequestedRange({ rangeStart = 0, rangeEnd }: MediaProxyRequest, size: number): [number, number] {
  if (rangeStart < 0) return [Math.max(0, size + rangeStart), size - 1];
  return [rangeStart, Math.min(rangeEnd ?? size - 1, size - 1)];
}
