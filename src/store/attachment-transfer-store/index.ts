import type { StoreApi, UseBoundStore } from 'zustand';
import { getActiveAccountScope } from '@/core/account-scope';
import {
  COMPOSER_FILES_FOLDER,
  DOWNLOAD_FOLDER,
  finalAttachmentPath,
  uploadSourceFile,
} from '@/messaging/attachments/cache';
import { onFilesCleared, protectFiles } from '@/messaging/attachments/cached-files';
import { evictDownloads } from '@/messaging/attachments/eviction';
import { setDownloadController } from '@/messaging/attachments/streaming';
import { isAttachmentId, isImageAttachment, type MessageAttachment } from '@/model/contents/attachments';
import { setStorageCleaner } from '@/platform/storage-cleanup';
import {
  findStoredFile,
  getPersistentFileUri,
  getStoredFileUri,
  moveStoredFile,
} from '@/platform/stored-files';
import {
  type AttachmentTransfer,
  deleteAttachmentTransfer,
  upsertAttachmentTransfer,
} from '@/storage/attachment-transfers';
import { isDeviceFullError } from '@/storage/db-errors';
import { withUnsavedWarning } from '../unsaved-work';
import { runDownloadTransfer } from './download';
import { afterRun, isStreamingEnabled, stopRun } from './engine';
import { cancelTransfersOfRemovedMessages } from './linked-messages';
import {
  allTransfers,
  hydrate,
  onInterruptedUploads,
  putTransfer,
  removeTransfer,
  type TransferState,
  transferOf,
  transferState,
  updateTransfer,
  waitUntilTransfer,
} from './state';
import { deleteUploadFiles, isTemporaryUri, runUploadTransfer } from './upload';

export type { AttachmentTransfer, TransferStatus } from '@/storage/attachment-transfers';
export { CancelledError, resumeDeferredTransfers } from './engine';
export { linkTransfersToMessages, setPostFinder } from './linked-messages';

export interface UploadRequest {
  transferId: string;
  conversationId: string;
  localUri: string;
  name: string;
  mime: string;
  kind: AttachmentTransfer['kind'];
  width?: number | null;
  height?: number | null;
  compressVideo?: boolean;
}

export interface DownloadRequest {
  attachment: MessageAttachment;
  /** Empty outside a chat. */
  conversationId: string;
}

/** How much to free on a full device. Enough for the database as well, whose writes also fail. */
const MIN_FREED_BYTES = 64 * 1024 * 1024;

type SentFile = Pick<MessageAttachment, 'attachmentId' | 'name'>;

const NEW_TRANSFER = { status: 'in_progress', completedBytes: 0, errorMessage: null } as const;

function startUpload({ transferId, compressVideo, width, height, ...file }: UploadRequest): void {
  const now = new Date().toISOString();
  putTransfer({
    ...NEW_TRANSFER,
    ...file,
    id: transferId,
    direction: 'upload',
    width: width ?? null,
    height: height ?? null,
    attachmentId: null,
    keyB64: null,
    totalBytes: null,
    plainSize: null,
    createdAt: now,
    updatedAt: now,
  });
  void runUploadTransfer(transferId, { compress: compressVideo });
  void withUnsavedWarning(storeOnceCopied(transferId));
}

/** Waits until the device has its own copy: until then, a picked file exists only in the page. */
async function storeOnceCopied(id: string): Promise<void> {
  const transfer = await waitUntilTransfer(
    id,
    (current) => current?.status !== 'in_progress' || !isTemporaryUri(current.localUri ?? ''),
  );
  if (transfer) await upsertAttachmentTransfer(transfer).catch(() => {});
}

/**
 * Marks a finished or paused transfer as running. Returns false if there is none, or it is already running.
 */
function markAsRestarted(transfer: AttachmentTransfer | undefined): transfer is AttachmentTransfer {
  if (!transfer || transfer.status === 'in_progress') return false;
  updateTransfer(transfer.id, { status: 'in_progress', errorMessage: null });
  return true;
}

function retryUpload(id: string): void {
  if (markAsRestarted(transferOf(id))) void runUploadTransfer(id);
}

function startDownload({ attachment, conversationId }: DownloadRequest): void {
  const { attachmentId, keyB64, name, mime, size, plainSize, kind, width, height } = attachment;
  const existing = transferOf(attachmentId);
  if (!isAttachmentId(attachmentId) || existing?.status === 'in_progress' || existing?.status === 'completed')
    return;
  const now = new Date().toISOString();
  putTransfer({
    ...NEW_TRANSFER,
    id: attachmentId,
    direction: 'download',
    conversationId,
    attachmentId,
    localUri: null,
    keyB64,
    name,
    mime,
    kind: kind ?? (isImageAttachment(attachment) ? 'image' : 'file'),
    width: width ?? null,
    height: height ?? null,
    totalBytes: size,
    completedBytes: existing?.completedBytes ?? 0,
    plainSize,
    createdAt: existing?.createdAt ?? now,
    updatedAt: now,
  });
  void runDownloadTransfer(attachment);
}

/** Also downloads a file again that was removed from the device. */
function retryDownload(attachmentId: string): void {
  const transfer = transferOf(attachmentId);
  if (!transfer?.keyB64 || transfer.totalBytes === null || !markAsRestarted(transfer)) return;
  const { keyB64, name, totalBytes: size, plainSize } = transfer;
  void runDownloadTransfer({ attachmentId, keyB64, name, size, plainSize: plainSize ?? 0 });
}

/** Does not notify the server: another attempt continues with what it already has. */
function cancelTransfer(id: string): void {
  if (transferOf(id)?.status !== 'in_progress') return;
  stopRun(id);
  updateTransfer(id, { status: 'cancelled' });
}

/**
 * Keeps the copy of a picked file whose upload is about to be dismissed. Returns its new address, or null if
 * only the original exists. `findSent` looks up a file already sent whose transfer no longer exists.
 */
export async function moveUploadToComposer(
  id: string,
  findSent: () => Promise<SentFile | undefined>,
): Promise<string | null> {
  cancelTransfer(id);
  // Never move a file that is still being written, or delete one that is being moved.
  return new Promise((resolve, reject) =>
    afterRun(id, () => moveFileToComposer(id, findSent).then(resolve, reject)),
  );
}

async function moveFileToComposer(
  id: string,
  findSent: () => Promise<SentFile | undefined>,
): Promise<string | null> {
  const { attachmentId, name } = transferOf(id) ?? {};
  const sent = attachmentId && name ? { attachmentId, name } : await findSent();
  const candidates = [uploadSourceFile(id), ...(sent ? [finalAttachmentPath(sent)] : [])];
  const source = candidates.find(findStoredFile);
  if (!source) return null;
  const composerFile = `${COMPOSER_FILES_FOLDER}/${id}`;
  return moveStoredFile(source, composerFile).then(
    () => getStoredFileUri(composerFile),
    () => null,
  );
}

async function dismissTransfer(id: string): Promise<void> {
  const { direction, status } = transferOf(id) ?? {};
  removeTransfer(id);
  // On failure it reappears once, after the next start.
  const deleteRecord = () => deleteAttachmentTransfer(id).catch(() => {});
  if (direction !== 'upload') return deleteRecord();
  if (status !== 'completed') stopRun(id);
  // The files first: after a restart, only the record leads to them.
  afterRun(id, () => deleteUploadFiles(id).then(deleteRecord));
}

const storeActions = {
  hydrate,
  startUpload,
  retryUpload,
  startDownload,
  retryDownload,
  cancelTransfer,
  dismissTransfer,
};

export type AttachmentTransferStore = TransferState & typeof storeActions;

/** All uploads and downloads of the signed-in user. Their runs are plain functions in this folder. */
export const useAttachmentTransferStore = transferState as UseBoundStore<StoreApi<AttachmentTransferStore>>;
useAttachmentTransferStore.setState(storeActions);
cancelTransfersOfRemovedMessages(cancelTransfer);
onInterruptedUploads((uploads) => {
  for (const { id } of uploads) void runUploadTransfer(id);
});
protectFiles(({ name, uri }) =>
  allTransfers().some(({ id, direction, status, localUri, attachmentId }) => {
    if (direction === 'download') {
      return status === 'in_progress' && name.startsWith(`${DOWNLOAD_FOLDER}/${id}`);
    }
    // The message of a completed upload may still be waiting for other files.
    if (status === 'completed') return name.startsWith(`${DOWNLOAD_FOLDER}/${attachmentId}`);
    return localUri === uri || localUri === getPersistentFileUri(name);
  }),
);
setStorageCleaner(async (error) => {
  if (!isDeviceFullError(error)) return false;
  // `protectFiles` has to know which downloads are being forwarded.
  if (getActiveAccountScope()) await hydrate();
  return (await evictDownloads(MIN_FREED_BYTES)) > 0;
});
// A completed download counts as present and would not be fetched again.
onFilesCleared((names) => {
  const cleared = new Set(names);
  for (const { id, direction, status, name } of allTransfers()) {
    if (direction !== 'download' || status !== 'completed') continue;
    if (cleared.has(finalAttachmentPath({ attachmentId: id, name }))) void dismissTransfer(id);
  }
});
setDownloadController({
  isDownloading: (attachmentId) => transferOf(attachmentId)?.status === 'in_progress',
  ensure(attachment) {
    if (transferOf(attachment.attachmentId)) retryDownload(attachment.attachmentId);
    else startDownload({ attachment, conversationId: '' });
  },
  pause(attachment) {
    const { attachmentId } = attachment;
    const isRunning = () => transferOf(attachmentId)?.status === 'in_progress';
    if (isRunning() && isStreamingEnabled()) stopRun(attachmentId); // large chunks would start over each time
    return () => {
      if (isRunning()) void runDownloadTransfer(attachment);
    };
  },
});

/** Resolves with the transfer once it has stopped, or with undefined if there is none or it was dismissed. */
export const waitForTransfer = (id: string): Promise<AttachmentTransfer | undefined> =>
  waitUntilTransfer(id, (transfer) => !transfer || !['in_progress', 'paused'].includes(transfer.status));
