import { useEffect, useState } from 'react';
import { canStreamAttachment, startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile, useDownloadWhenOpened } from '../use-attachment-file';

/**
 * Returns where a video plays from: its file, or a stream while the file is downloading. A video that cannot
 * be streamed is downloaded first.
 */
export function useVideoSource(attachment: MessageAttachment) {
  const file = useAttachmentFile(attachment);
  const { stream, giveUp } = useStream(attachment);
  const isStopped = useDownloadWhenOpened(file, stream === null);
  const [isUnplayable, setUnplayable] = useState(false);
  return {
    /** A stream that is playing continues even after the file has arrived. */
    uri: stream || file.uri,
    isStream: Boolean(stream),
    isComing: file.place === 'coming',
    isFailed: stream === null && isStopped,
    progress: file.progress,
    download: file.download,
    /** The file is complete, but this device does not support its format. */
    isUnplayable,
    /** Called when the player cannot continue. After a stream, the file may still work. */
    giveUp: stream ? giveUp : () => setUnplayable(true),
  };
}

export type VideoSource = ReturnType<typeof useVideoSource>;

/** Returns the URL of the stream: undefined until it is known, null if there is none. */
function useStream(attachment: MessageAttachment) {
  const [stream, setStream] = useState<string | null | undefined>(() =>
    canStreamAttachment(attachment) ? undefined : null,
  );
  const isWanted = stream !== null;
  useEffect(() => {
    if (!isWanted) return;
    const started = startStreaming(attachment).catch(() => null);
    let isOver = false;
    void started.then((url) => {
      if (!isOver) setStream(url);
    });
    return () => {
      isOver = true;
      void started.then((url) => {
        if (url) stopStreaming(attachment.attachmentId);
      });
    };
  }, [attachment, isWanted]);
  return { stream, giveUp: () => setStream(null) };
}
