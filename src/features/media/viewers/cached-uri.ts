import { useEffect, useEffectEvent, useState } from 'react';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile } from '../use-attachment-file';

/**
 * Where the file of a picture is that is looked at, or about to be. It is fetched once by itself, also when it has left
 * the device since it came; what was broken off waits for a tap.
 */
export function useCachedAttachmentUri(attachment: MessageAttachment) {
  const { place, uri, download } = useAttachmentFile(attachment);
  const [wasFetched, setFetched] = useState(false);
  const fetchOnce = useEffectEvent(() => {
    setFetched(true);
    download();
  });
  const isMissing = place === 'absent';
  useEffect(() => {
    if (isMissing && !wasFetched) fetchOnce();
  }, [isMissing, wasFetched]);
  return {
    /** Undefined until somebody has looked. */
    cachedUri: place === 'unknown' ? undefined : uri,
    isFailed: place === 'failed' || place === 'cancelled' || (isMissing && wasFetched),
    retry: download,
  };
}
