import { useEffect, useEffectEvent, useState } from 'react';
import { canStreamAttachment, startStreaming, stopStreaming } from '@/messaging/attachments/streaming';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile } from '../use-attachment-file';

/**
 * Where a video plays from: its file, or else a stream while the file comes. What can be neither is fetched first, once;
 * what was broken off waits for a tap.
 */
export function useVideoSource(attachment: MessageAttachment) {
  const { uri, place, progress, download } = useAttachmentFile(attachment);
  const { stream, giveUp } = useStream(attachment);
  const [wasFetched, setFetched] = useState(false);
  const fetchOnce = useEffectEvent(() => {
    setFetched(true);
    download();
  });
  const isMissing = place === 'absent' && stream === null;
  useEffect(() => {
    if (isMissing && !wasFetched) fetchOnce();
  }, [isMissing, wasFetched]);

  const isStopped = place === 'failed' || place === 'cancelled' || (isMissing && wasFetched);
  return {
    /** A stream that plays goes on, also when the file has come. */
    uri: stream || uri,
    isStream: Boolean(stream),
    isComing: place === 'coming',
    isFailed: stream === null && isStopped,
    progress,
    download,
    /** The player cannot go on with it: the file will do. */
    giveUpStream: giveUp,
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
