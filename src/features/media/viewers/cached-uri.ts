import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentFile, useDownloadWhenOpened } from '../use-attachment-file';

/** Returns the file of an image that is being viewed, or about to be. */
export function useCachedAttachmentUri(attachment: MessageAttachment) {
  const file = useAttachmentFile(attachment);
  const isFailed = useDownloadWhenOpened(file);
  return {
    /** Undefined until the file has been looked up. */
    cachedUri: file.status === 'unknown' ? undefined : file.uri,
    isFailed,
    retry: file.download,
  };
}
