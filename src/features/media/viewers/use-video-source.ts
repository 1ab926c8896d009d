import { useEffect, useState } from 'react';
import { canStreamAttachment, startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile, useDownloadWhenOpened } from '../use-attachment-file';

/**
 * Returns what a video plays from: a stream while its file is downloading, otherwise the file. A video that
 * cannot be streamed is downloaded first.
 */
export function useVideoSource(attachment: MessageAttachment) {
  const file = useAttachmentFile(attachment);
  const { stream, discardStream } = useStream(attachment);
  const isDownloadStopped = useDownloadWhenOpened(file, stream === null);
  const [isUnplayable, setUnplayable] = useState(false);
  return {
    /** A stream that is playing continues even after the file has arrived. */
    uri: stream || file.uri,
    isStream: Boolean(stream),
    isDownloading: file.status === 'downloading',
    isFailed: stream === null && isDownloadStopped,
    progress: file.progress,
    download: file.download,
    /** The file is complete, but this device does not support its format. */
    isUnplayable,
    /** To be called when the player fails. If it was streaming, the complete file may still work. */
    handlePlaybackError: stream ? discardStream : () => setUnplayable(true),
  };
}

export type VideoSource = ReturnType<typeof useVideoSource>;

/** Returns the URL of the stream: undefined until it is known, null if there is none. */
function useStream(attachment: MessageAttachment) {
  const [stream, setStream] = useState<string | null | undefined>(() =>
    canStreamAttachment(attachment) ? undefined : null,
  );
  const canStream = stream !== null;
  useEffect(() => {
    if (!canStream) return;
    const pendingUrl = startStreaming(attachment).catch(() => null);
    let isCancelled = false;
    void pendingUrl.then((url) => {
      if (!isCancelled) setStream(url);
    });
    return () => {
      isCancelled = true;
      void pendingUrl.then((url) => {
        if (url) stopStreaming(attachment.attachmentId);
      });
    };
  }, [attachment, canStream]);
  return { stream, discardStream: () => setStream(null) };
}
