import { useEffect, useEffectEvent, useState } from 'react';
import { perAccount } from '@/core/account-store';
import {
  getFinalAttachmentPathIfCached,
  getFinalAttachmentPathIfCachedSync,
} from '@/messaging/attachments/cache';
import { isAudioAttachment, isImageAttachment, type MessageAttachment } from '@/model/contents/attachments';
import { holdAddress } from '@/platform/held-addresses';
import {
  type AttachmentTransfer,
  type TransferStatus,
  useAttachmentTransferStore,
} from '@/store/attachment-transfer-store';
import { createDevLogger } from '@/tools/dev-logger';
import { sentPicture } from './shown-pictures';

const log = createDevLogger('attachments');

export type FilePlace = 'unknown' | 'here' | 'coming' | 'absent' | 'failed' | 'cancelled';

/** The answer of the last look, and how far the download was then. */
interface Found {
  attachmentId: string;
  uri: string | null | undefined;
  status: TransferStatus | undefined;
}

export function filePlace(
  found: Pick<Found, 'uri' | 'status'>,
  status: TransferStatus | undefined,
): FilePlace {
  if (found.uri) return 'here';
  if (status === 'in_progress') return 'coming';
  if (status === 'failed' || status === 'paused') return 'failed';
  if (status === 'cancelled') return 'cancelled';
  // A file that has left the device since its download is as absent as one that never came.
  if (found.uri === null && found.status === status) return 'absent';
  return status === 'completed' ? 'coming' : 'unknown';
}

export function transferProgress(transfer: AttachmentTransfer | undefined): number {
  return transfer?.totalBytes ? Math.min(1, transfer.completedBytes / transfer.totalBytes) : 0;
}

const firstLook = (attachment: MessageAttachment, status: TransferStatus | undefined): Found => ({
  attachmentId: attachment.attachmentId,
  uri: getFinalAttachmentPathIfCachedSync(attachment) ?? sentPicture(attachment.attachmentId),
  status,
});

/** Where an attachment's file is, as it changes. Of all transfers it hears the own one only. */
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
        const address = uri ?? sentPicture(attachmentId) ?? null;
        // What is shown keeps its address: with another one the picture would come anew.
        if (!isOver) setFound((shown) => ({ ...shown, uri: address && (shown.uri ?? address), status }));
      },
      () => {}, // it stays unknown until a tap asks again
    );
    return () => {
      isOver = true;
    };
  }, [attachment, attachmentId, status]);

  const { uri } = found;
  useEffect(() => (uri ? holdAddress(uri) : undefined), [uri]);

  const download = () => {
    const { startDownload, retryDownload } = useAttachmentTransferStore.getState();
    if (transfer) void retryDownload(attachmentId);
    else void startDownload({ attachment, conversationId: '' });
  };
  const place = filePlace(found, status);
  return {
    attachmentId,
    place,
    /** It was on its way, and goes on when asked. */
    isStopped: place === 'failed' || place === 'cancelled',
    /** The end of the app has broken it off, or it is one of the small ones, which may try again. */
    mayGoOn:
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
 * Fetches what the user wants to have without asking for it. What was fetched once is not fetched for being shown. Where
 * he wants it so, a download that broke off goes on by itself, once in a run of the app. All others wait for a tap.
 */
export function useDownloadWhenShown(
  { attachmentId, place, hasTransfer, mayGoOn, download }: AttachmentFileState,
  allowed: boolean,
) {
  const starts = allowed && place === 'absent' && !hasTransfer;
  const start = useEffectEvent(async () => {
    const { getState } = useAttachmentTransferStore;
    const { hydrate } = getState();
    await hydrate().catch(() => {}); // the last run of the app may have tried in vain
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
  const goesOn = allowed && place === 'failed' && mayGoOn;
  useEffect(() => {
    if (goesOn) goOn();
  }, [goesOn]);
}

/**
 * Fetches what somebody looks at, once by itself, also when it has left the device since it came. What was broken off
 * waits for a tap: then the answer is true.
 */
export function useFetchWhenOpened(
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
