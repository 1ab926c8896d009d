import { useEffect, useEffectEvent, useState } from 'react';
import { perAccount } from '@/core/account-store';
import {
  getFinalAttachmentPathIfCached,
  getFinalAttachmentPathIfCachedSync,
} from '@/messaging/attachments/cache';
import { isAudioAttachment, isImageAttachment, type MessageAttachment } from '@/model/contents/attachments';
import { retainUrl } from '@/platform/retained-urls';
import {
  type AttachmentTransfer,
  type TransferStatus,
  useAttachmentTransferStore,
} from '@/store/attachment-transfer-store';
import { createDevLogger } from '@/tools/dev-logger';
import { getSentImageUri } from './displayed-images';

const log = createDevLogger('attachments');

export type FileStatus = 'unknown' | 'available' | 'downloading' | 'missing' | 'failed' | 'cancelled';

/** Result of the last lookup, and the status of the download at that time. */
interface FileLookup {
  attachmentId: string;
  /** Null if the file is not on the device; undefined until that is known. */
  uri: string | null | undefined;
  transferStatus: TransferStatus | undefined;
}

export function getFileStatus(
  lookup: Pick<FileLookup, 'uri' | 'transferStatus'>,
  transferStatus: TransferStatus | undefined,
): FileStatus {
  if (lookup.uri) return 'available';
  if (transferStatus === 'in_progress') return 'downloading';
  if (transferStatus === 'failed' || transferStatus === 'paused') return 'failed';
  if (transferStatus === 'cancelled') return 'cancelled';
  // A file deleted from the device since its download counts as missing, like one that was never downloaded.
  if (lookup.uri === null && lookup.transferStatus === transferStatus) return 'missing';
  // A download that has just been completed counts as running until its file is found.
  return transferStatus === 'completed' ? 'downloading' : 'unknown';
}

export function getTransferProgress(transfer: AttachmentTransfer | undefined): number {
  return transfer?.totalBytes ? Math.min(1, transfer.completedBytes / transfer.totalBytes) : 0;
}

const lookUpSync = (
  attachment: MessageAttachment,
  transferStatus: TransferStatus | undefined,
): FileLookup => ({
  attachmentId: attachment.attachmentId,
  uri: getFinalAttachmentPathIfCachedSync(attachment) ?? getSentImageUri(attachment.attachmentId),
  transferStatus,
});

/** Returns the state of an attachment's file and its download. Ignores all other transfers. */
export function useAttachmentFile(attachment: MessageAttachment) {
  const { attachmentId } = attachment;
  const transfer = useAttachmentTransferStore(({ transfers }) => transfers[attachmentId]);
  const transferStatus = transfer?.status;
  const [lookup, setLookup] = useState(() => lookUpSync(attachment, transferStatus));
  if (lookup.attachmentId !== attachmentId) setLookup(lookUpSync(attachment, transferStatus));

  useEffect(() => {
    let isCancelled = false;
    getFinalAttachmentPathIfCached(attachment).then(
      (cachedUri) => {
        const fileUri = cachedUri ?? getSentImageUri(attachmentId) ?? null;
        // A displayed file keeps its URI: a different one would reload the image.
        if (!isCancelled)
          setLookup((previous) => ({
            ...previous,
            uri: fileUri && (previous.uri ?? fileUri),
            transferStatus,
          }));
      },
      () => {}, // the state stays as it is until a tap starts a download
    );
    return () => {
      isCancelled = true;
    };
  }, [attachment, attachmentId, transferStatus]);

  const { uri } = lookup;
  useEffect(() => (uri ? retainUrl(uri) : undefined), [uri]);

  const download = () => {
    const { startDownload, retryDownload } = useAttachmentTransferStore.getState();
    if (transfer) void retryDownload(attachmentId);
    else void startDownload({ attachment, conversationId: '' });
  };
  const status = getFileStatus(lookup, transferStatus);
  const isSmallFile = isImageAttachment(attachment) || isAudioAttachment(attachment);
  return {
    attachmentId,
    status,
    /** The download had started, and continues on request. */
    isStopped: status === 'failed' || status === 'cancelled',
    /** The download was interrupted when the app ended, or failed for a small file, which may be retried. */
    canResume: transferStatus === 'paused' || (transferStatus === 'failed' && isSmallFile),
    uri: uri ?? null,
    hasTransfer: transfer !== undefined,
    progress: getTransferProgress(transfer),
    download,
    cancel: () => useAttachmentTransferStore.getState().cancelTransfer(attachmentId),
  };
}

export type AttachmentFileState = ReturnType<typeof useAttachmentFile>;

/** Ids of attachments whose download was resumed automatically. */
const retriedIds = perAccount(() => new Set<string>());

/**
 * Downloads a displayed file automatically if it is `allowed` and was never downloaded before. An interrupted
 * download resumes once per run of the app. Everything else waits for a tap.
 */
export function useDownloadWhenShown(
  { attachmentId, status, hasTransfer, canResume, download }: AttachmentFileState,
  allowed: boolean,
) {
  const shouldStart = allowed && status === 'missing' && !hasTransfer;
  const start = useEffectEvent(async () => {
    const { getState } = useAttachmentTransferStore;
    const { hydrate } = getState();
    await hydrate().catch(() => {}); // the download may have failed in the previous run of the app
    if (!getState().transfers[attachmentId]) download();
  });
  useEffect(() => {
    if (shouldStart) void start();
  }, [shouldStart]);
  const retryOnce = useEffectEvent(() => {
    if (retriedIds().has(attachmentId)) return;
    retriedIds().add(attachmentId);
    log('auto retry', { attachmentId });
    download();
  });
  const shouldRetry = allowed && status === 'failed' && canResume;
  useEffect(() => {
    if (shouldRetry) retryOnce();
  }, [shouldRetry]);
}

/**
 * Downloads a file that the user opens, once automatically, even if it was downloaded before and has been
 * deleted since. Returns true if the download has stopped and waits for a tap.
 */
export function useDownloadWhenOpened(
  { status, isStopped, download }: AttachmentFileState,
  allowed = true,
): boolean {
  const [wasRequested, setRequested] = useState(false);
  const isMissing = allowed && status === 'missing';
  const downloadOnce = useEffectEvent(() => {
    setRequested(true);
    download();
  });
  useEffect(() => {
    if (isMissing && !wasRequested) downloadOnce();
  }, [isMissing, wasRequested]);
  return isStopped || (isMissing && wasRequested);
}
