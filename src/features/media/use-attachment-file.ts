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

export type FilePlace = 'unknown' | 'here' | 'coming' | 'absent' | 'failed' | 'cancelled';

/** Result of the last lookup, and the status of the download at that time. */
interface Found {
  attachmentId: string;
  uri: string | null | undefined;
  status: TransferStatus | undefined;
}

export function getFileStatus(
  found: Pick<Found, 'uri' | 'status'>,
  status: TransferStatus | undefined,
): FilePlace {
  if (found.uri) return 'here';
  if (status === 'in_progress') return 'coming';
  if (status === 'failed' || status === 'paused') return 'failed';
  if (status === 'cancelled') return 'cancelled';
  // A file deleted from the device since its download is as absent as one that was never downloaded.
  if (found.uri === null && found.status === status) return 'absent';
  return status === 'completed' ? 'coming' : 'unknown';
}

export function transferProgress(transfer: AttachmentTransfer | undefined): number {
  return transfer?.totalBytes ? Math.min(1, transfer.completedBytes / transfer.totalBytes) : 0;
}

const firstLook = (attachment: MessageAttachment, status: TransferStatus | undefined): Found => ({
  attachmentId: attachment.attachmentId,
  uri: getFinalAttachmentPathIfCachedSync(attachment) ?? getSentImageUri(attachment.attachmentId),
  status,
});

/** Follows where an attachment's file is. Re-renders only for the transfer of this attachment. */
export function useAttachmentFile(attachment: MessageAttachment) {
  const { attachmentId } = attachment;
  const transfer = useAttachmentTransferStore(({ transfers }) => transfers[attachmentId]);
  const status = transfer?.status;
  const [found, setFound] = useState(() => firstLook(attachment, status));
  if (found.attachmentId !== attachmentId) setFound(firstLook(attachment, status));

  useEffect(() => {
    let isOver = false;
    getFinalAttachmentPathIfCached(attachment).then(
      (uri) => {
        const address = uri ?? getSentImageUri(attachmentId) ?? null;
        // A displayed file keeps its URI: a different one would reload the image.
        if (!isOver) setFound((shown) => ({ ...shown, uri: address && (shown.uri ?? address), status }));
      },
      () => {}, // stays unknown until a tap tries again
    );
    return () => {
      isOver = true;
    };
  }, [attachment, attachmentId, status]);

  const { uri } = found;
  useEffect(() => (uri ? retainUrl(uri) : undefined), [uri]);

  const download = () => {
    const { startDownload, retryDownload } = useAttachmentTransferStore.getState();
    if (transfer) void retryDownload(attachmentId);
    else void startDownload({ attachment, conversationId: '' });
  };
  const place = getFileStatus(found, status);
  return {
    attachmentId,
    place,
    /** The download had started, and continues on request. */
    isStopped: place === 'failed' || place === 'cancelled',
    /** The download was interrupted when the app ended, or failed for a small file, which may be retried. */
    canResume:
      status === 'paused' ||
      (status === 'failed' && (isImageAttachment(attachment) || isAudioAttachment(attachment))),
    uri: uri ?? null,
    hasTransfer: transfer !== undefined,
    progress: transferProgress(transfer),
    download,
    cancel: () => useAttachmentTransferStore.getState().cancelTransfer(attachmentId),
  };
}

export type AttachmentFileState = ReturnType<typeof useAttachmentFile>;

/** Attachment ids. */
const retried = perAccount(() => new Set<string>());

/**
 * Downloads what the user wants to have automatically. A file that was downloaded before is not downloaded
 * again just for being shown. Where the user's settings allow it, an interrupted download resumes on its own,
 * once per run of the app. All others wait for a tap.
 */
export function useDownloadWhenShown(
  { attachmentId, place, hasTransfer, canResume, download }: AttachmentFileState,
  allowed: boolean,
) {
  const starts = allowed && place === 'absent' && !hasTransfer;
  const start = useEffectEvent(async () => {
    const { getState } = useAttachmentTransferStore;
    const { hydrate } = getState();
    await hydrate().catch(() => {}); // the download may have failed in the previous run of the app
    if (!getState().transfers[attachmentId]) download();
  });
  useEffect(() => {
    if (starts) void start();
  }, [starts]);
  const goOn = useEffectEvent(() => {
    if (retried().has(attachmentId)) return;
    retried().add(attachmentId);
    log('auto retry', { attachmentId });
    download();
  });
  const goesOn = allowed && place === 'failed' && canResume;
  useEffect(() => {
    if (goesOn) goOn();
  }, [goesOn]);
}

/**
 * Downloads a file that the user opens, once automatically, even if it was downloaded before and has been
 * deleted since. Returns true if the download has stopped and waits for a tap.
 */
export function useDownloadWhenOpened(
  { place, isStopped, download }: AttachmentFileState,
  allowed = true,
): boolean {
  const [wasFetched, setFetched] = useState(false);
  const isMissing = allowed && place === 'absent';
  const fetchOnce = useEffectEvent(() => {
    setFetched(true);
    download();
  });
  useEffect(() => {
    if (isMissing && !wasFetched) fetchOnce();
  }, [isMissing, wasFetched]);
  return isStopped || (isMissing && wasFetched);
}
