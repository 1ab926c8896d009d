import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile, useFetchWhenOpened } from '../use-attachment-file';

/** Where the file of a picture is that is looked at, or about to be. */
export function useCachedAttachmentUri(attachment: MessageAttachment) {
  const file = useAttachmentFile(attachment);
  const isFailed = useFetchWhenOpened(file);
  return {
    /** Undefined until somebody has looked. */
    cachedUri: file.place === 'unknown' ? undefined : file.uri,
    isFailed,
    retry: file.download,
  };
}
