import { isAttachmentId } from '@/model/contents/attachments';
import { ApiError, AUTH, AUTH_IDEMPOTENT, AUTH_IN_DECOY_MODE, apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { ensureDeleted } from '@/session/ensure-deleted';
import { retryRequest } from '@/session/retries';

/** The server may have to copy a large file. */
const FORWARD_TIMEOUT_MS = 60_000;

export type AttachmentSession = { attachmentId: string } & (
  | { uploadKind: 'SINGLE'; singleUploadUrl: string }
  | { uploadKind: 'MULTIPART'; partSize: number; partCount: number }
);

export interface AttachmentUploadState {
  /** "COMPLETED", "ABORTED", or any other value for an open session. */
  status: string;
  uploadKind: 'SINGLE' | 'MULTIPART';
  partSize?: number;
  partCount?: number;
  uploadedParts?: { partNumber: number }[];
}

export interface StreamTarget {
  url: string;
  uploadKind?: 'SINGLE' | 'MULTIPART';
  /** Parts of this size may be uploaded in parallel. */
  partSize?: number;
}

function requireValidId(attachmentId: string): string {
  if (!isAttachmentId(attachmentId)) throw new Error('not a valid attachment id');
  return attachmentId;
}

/** Returns null if this server does not have the endpoint. */
async function returnNullOn404<T>(request: Promise<T>): Promise<T | null> {
  try {
    return await request;
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null;
    throw error;
  }
}

/** `size` is the number of encrypted bytes. */
export function createAttachmentSession(conversationId: string, size: number) {
  return apiClient.post<AttachmentSession>(
    apiPath`/conversations/${conversationId}/attachments`,
    { size },
    AUTH_IN_DECOY_MODE,
  );
}

/** The range is inclusive; part numbers start at 1. */
export async function getPartUrls(
  attachmentId: string,
  from: number,
  to: number,
): Promise<Map<number, string>> {
  const { urls } = await apiClient.get<{ urls: { partNumber: number; url: string }[] }>(
    apiPath`/attachments/${requireValidId(attachmentId)}/part-urls?from=${from}&to=${to}`,
    AUTH_IN_DECOY_MODE,
  );
  return new Map(urls.map(({ partNumber, url }) => [partNumber, url]));
}

export function getAttachmentStatus(attachmentId: string) {
  return apiClient.get<AttachmentUploadState>(
    apiPath`/attachments/${requireValidId(attachmentId)}/status`,
    AUTH_IN_DECOY_MODE,
  );
}

export async function completeAttachment(attachmentId: string): Promise<void> {
  await apiClient.post(
    apiPath`/attachments/${requireValidId(attachmentId)}/complete`,
    undefined,
    AUTH_IN_DECOY_MODE,
  );
}

export async function abortAttachment(attachmentId: string): Promise<void> {
  await apiClient.post(
    apiPath`/attachments/${requireValidId(attachmentId)}/abort`,
    undefined,
    AUTH_IN_DECOY_MODE,
  );
}

export async function deleteStoredAttachment(attachmentId: string): Promise<void> {
  await ensureDeleted(apiPath`/attachments/${requireValidId(attachmentId)}`, AUTH_IN_DECOY_MODE);
}

/** Copies the stored bytes to another chat under a new id; the file key stays. An unused copy is harmless. */
export function forwardAttachment(attachmentId: string, targetConversationId: string) {
  const path = apiPath`/attachments/${requireValidId(attachmentId)}/forward`;
  const options = { ...AUTH_IN_DECOY_MODE, timeoutMs: FORWARD_TIMEOUT_MS };
  return retryRequest(() =>
    apiClient.post<{ attachmentId: string; size: number }>(path, { targetConversationId }, options),
  );
}

export async function getDownloadUrl(attachmentId: string): Promise<string> {
  const { url } = await apiClient.get<{ url: string }>(
    apiPath`/attachments/${requireValidId(attachmentId)}/download-url`,
    AUTH,
  );
  return url;
}

export function getStreamDownload(attachmentId: string): Promise<StreamTarget | null> {
  return returnNullOn404(
    apiClient.get<StreamTarget>(apiPath`/attachments/${requireValidId(attachmentId)}/stream-download`, AUTH),
  );
}

export function getStreamUpload(attachmentId: string): Promise<StreamTarget | null> {
  return returnNullOn404(
    apiClient.get<StreamTarget>(
      apiPath`/attachments/${requireValidId(attachmentId)}/stream-upload`,
      AUTH_IN_DECOY_MODE,
    ),
  );
}

export interface TranscriptionResponse {
  attachmentId: string;
  /** "pending", "done" or any other value for a failure. */
  status: string;
  /** Only with "done": a nonce and the encrypted text, in base64. */
  textCiphertext?: string;
}

/** The server processes the audio itself, so it needs the file key. */
export function requestTranscription(attachmentId: string, keyB64: string) {
  return apiClient.post<TranscriptionResponse>(
    apiPath`/attachments/${requireValidId(attachmentId)}/transcription`,
    { keyB64 },
    AUTH_IDEMPOTENT,
  );
}

export function getTranscription(attachmentId: string) {
  return apiClient.get<TranscriptionResponse>(
    apiPath`/attachments/${requireValidId(attachmentId)}/transcription`,
    AUTH,
  );
}

/** Returns which of up to 100 files already have a transcript. */
export async function getTranscribedIds(attachmentIds: string[]): Promise<string[]> {
  const { done } = await apiClient.post<{ done: string[] }>(
    '/attachments/transcriptions/status',
    { attachmentIds },
    AUTH_IDEMPOTENT,
  );
  return done;
}
