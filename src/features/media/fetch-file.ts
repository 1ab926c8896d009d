import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentTransferStore, waitForTransfer } from '@/store/attachment-transfer-store';

/** Returns the path of an attachment's whole file, downloading it first if needed, or null on failure. */
export async function fetchAttachmentFile(attachment: MessageAttachment): Promise<string | null> {
  const { attachmentId } = attachment;
  const findCachedFile = () => getFinalAttachmentPathIfCached(attachment).catch(() => null);
  const cachedFile = await findCachedFile();
  if (cachedFile) return cachedFile;
  const { transfers, startDownload, retryDownload } = useAttachmentTransferStore.getState();
  if (transfers[attachmentId]) retryDownload(attachmentId);
  else startDownload({ attachment, conversationId: '' });
  await waitForTransfer(attachmentId);
  return findCachedFile();
}
