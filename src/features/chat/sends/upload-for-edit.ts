import { compressImageForSend } from '@/features/media/picking/previews';
import type { StagedAttachment } from '@/features/media/picking/staged';
import type { MessageAttachment } from '@/model/contents/attachments';
import { randomUuid } from '@/platform/random';
import { useAttachmentTransferStore, waitForTransfer } from '@/store/attachment-transfer-store';
import { hasUploadResult, toMessageAttachment } from '@/store/message-store/attachments';

/** Puts files on the server that a sent message is to get. Fails when one of them does. */
export function uploadAttachmentsForEdit(
  conversationId: string,
  staged: StagedAttachment[],
): Promise<MessageAttachment[]> {
  const prefix = `edit-${randomUuid()}`;
  return Promise.all(staged.map((file, index) => upload(file, `${prefix}_${index}`, conversationId)));
}

async function upload(file: StagedAttachment, transferId: string, conversationId: string) {
  const { startUpload, dismissTransfer } = useAttachmentTransferStore.getState();
  const { name, kind, waveform, durationSeconds } = file;
  const source = { uri: file.uri, mime: file.mime, width: file.width ?? null, height: file.height ?? null };
  const { uri, ...look } = kind === 'image' ? await compressImageForSend(source) : source;
  startUpload({
    ...look,
    transferId,
    conversationId,
    localUri: uri,
    name,
    kind,
    compressVideo: kind === 'video',
  });
  const transfer = await waitForTransfer(transferId);
  await dismissTransfer(transferId);
  if (transfer?.status !== 'completed' || !hasUploadResult(transfer)) {
    throw new Error('attachment upload failed');
  }
  return toMessageAttachment(transfer, { waveform, durationSeconds });
}
