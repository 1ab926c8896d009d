import { getFinalAttachmentPathIfCached } from '@/messaging/attachments/cache';
import type { MessageAttachment } from '@/model/contents/attachments';
import { useAttachmentTransferStore, waitForTransfer } from '@/store/attachment-transfer-store';

/** An attachment's whole file, which comes first where it is not here. Null when it cannot be had. */
export async function fetchAttachmentFile(attachment: MessageAttachment): Promise<string | null> {
  const { attachmentId } = attachment;
  const find = () => getFinalAttachmentPathIfCached(attachment).catch(() => null);
  const here = await find();
  if (here) return here;
  const { transfers, startDownload, retryDownload } = useAttachmentTransferStore.getState();
  if (transfers[attachmentId]) retryDownload(attachmentId);
  else startDownload({ attachment, conversationId: '' });
  await waitForTransfer(attachmentId);
  return find();
}
