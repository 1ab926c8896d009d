import { useEffect, useState } from 'react';
import { canStreamAttachment, startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile, useFetchWhenOpened } from '../use-attachment-file';

/** Where a video plays from: its file, or else a stream while the file comes. What can be neither is fetched first. */
export function useVideoSource(attachment: MessageAttachment) {
  const file = useAttachmentFile(attachment);
  const { stream, giveUp } = useStream(attachment);
  const isStopped = useFetchWhenOpened(file, stream === null);
  const [isUnplayable, setUnplayable] = useState(false);
  return {
    /** A stream that plays goes on, also when the file has come. */
    uri: stream || file.uri,
    isStream: Boolean(stream),
    isComing: file.place === 'coming',
    isFailed: stream === null && isStopped,
    progress: file.progress,
    download: file.download,
    /** The file is whole, but this device does not know its kind. */
    isUnplayable,
    /** The player cannot go on with it. In place of a stream the file may do. */
    giveUp: stream ? giveUp : () => setUnplayable(true),
  };
}

export type VideoSource = ReturnType<typeof useVideoSource>;

/** The address of the stream: undefined until it is known, null when there is none. */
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
