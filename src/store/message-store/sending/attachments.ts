import { getRefusalText } from '@/api/messages-api';
import { perAccount } from '@/core/account-store';
import {
  encodeAttachmentMessage,
  type MessageAttachment,
  type OutgoingAttachment,
} from '@/model/contents/attachments';
import { encodePollMessage, parsePollMessage } from '@/model/contents/poll';
import { parseAttachmentMessage } from '@/model/message-content';
import { localPendingIdOf } from '@/model/row-keys';
import { getLocalConversation } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import { listMessagePlans } from '@/storage/message-plans';
import {
  getPendingOutgoingByClientMessageId,
  listAllUnsentPendingOutgoing,
  storeFinishedContent,
  updatePendingOutgoingStatus,
} from '@/storage/messages';
import {
  type AttachmentTransfer,
  moveUploadToComposer,
  useAttachmentTransferStore,
} from '@/store/attachment-transfer-store';
import { createDevLogger } from '@/tools/dev-logger';
import { resolveSendContext } from './deliver';
import { sendPending } from './outbox';

const log = createDevLogger('message-store');

const CHAT_NOT_FOUND = 'Не удалось отправить: чат не найден';
const UPLOAD_FAILED = 'Не удалось загрузить файл';

type FinishedTransfer = AttachmentTransfer & {
  attachmentId: string;
  keyB64: string;
  totalBytes: number;
  plainSize: number;
};

export const hasUploadResult = (transfer: AttachmentTransfer): transfer is FinishedTransfer =>
  Boolean(transfer.attachmentId && transfer.keyB64) &&
  transfer.totalBytes !== null &&
  transfer.plainSize !== null;

export function toMessageAttachment(
  transfer: FinishedTransfer,
  file: Partial<OutgoingAttachment> = {},
): MessageAttachment {
  const { attachmentId, keyB64, name, mime, kind, width, height, totalBytes, plainSize } = transfer;
  const { durationSeconds, waveform, thumb, poster, gif, audioTitle, audioArtist, audioCover } = file;
  return {
    attachmentId,
    keyB64,
    name,
    mime,
    size: totalBytes,
    plainSize,
    kind,
    ...(width && { width }),
    ...(height && { height }),
    durationSeconds,
    waveform,
    thumb,
    poster,
    ...(gif && { gif }),
    audioTitle,
    audioArtist,
    audioCover,
  };
}

/** Returns the message text with its files. A poll gets its images in the order of its options. */
export function buildAttachmentContent(draftText: string, files: MessageAttachment[]): string {
  const poll = parsePollMessage(draftText);
  if (!poll) return encodeAttachmentMessage(parseAttachmentMessage(draftText).caption ?? '', files);
  const images = files.slice();
  return encodePollMessage({
    ...poll,
    options: poll.options.map(({ text, hasImage }) =>
      hasImage ? { text, image: images.shift() } : { text },
    ),
  });
}

const markFailed = (localPendingId: string, errorMessage: string, retryCount: number) =>
  updatePendingOutgoingStatus(localPendingId, 'failed', errorMessage, retryCount);

/** Messages whose uploads have finished and whose content is being built. */
const accountFinishing = perAccount(() => new Set<string>());

/** Sends a message with files as soon as all of them are uploaded. */
export async function finishUploads(clientMessageId: string): Promise<void> {
  const finishing = accountFinishing();
  const record = await getPendingOutgoingByClientMessageId(clientMessageId);
  if (!record || record.attachmentTransferIds.length === 0 || finishing.has(clientMessageId)) return;
  const { transfers, dismissTransfer } = useAttachmentTransferStore.getState();
  const uploads = record.attachmentTransferIds.map((id) => transfers[id]);
  if (!uploads.every((upload) => upload?.status === 'completed')) return;
  finishing.add(clientMessageId);
  try {
    const finishedUploads = uploads.filter((upload) => upload !== undefined && hasUploadResult(upload));
    if (finishedUploads.length < uploads.length) {
      await markFailed(record.localPendingId, UPLOAD_FAILED, record.retryCount);
      return;
    }
    const chat = await getLocalConversation(record.conversationId, getAccountDb());
    if (!(await resolveSendContext(record, chat).catch(() => null))) {
      await markFailed(record.localPendingId, CHAT_NOT_FOUND, record.retryCount);
      return;
    }
    const files = finishedUploads.map((upload, index) =>
      toMessageAttachment(upload as FinishedTransfer, record.attachments[index]),
    );
    // The upload records contain the keys of the files, so they are deleted only once the content is stored.
    await storeFinishedContent(record.localPendingId, buildAttachmentContent(record.draftText, files));
    for (const transferId of record.attachmentTransferIds) await dismissTransfer(transferId);
  } finally {
    finishing.delete(clientMessageId);
  }
  await sendPending(record.conversationId);
}

/** By the position of the file in its message. */
export const uploadIdOf = (clientMessageId: string, index: number) => `${clientMessageId}_${index}`;

/** Starts the uploads that do not exist yet. */
export function startUploads(conversationId: string, files: OutgoingAttachment[], uploadIds: string[]): void {
  const { startUpload, transfers } = useAttachmentTransferStore.getState();
  for (const [index, file] of files.entries()) {
    const transferId = uploadIds[index]!;
    if (transfers[transferId]) continue;
    const { localUri, name, mime, kind, width, height } = file;
    const compressVideo = Boolean(file.compress) && kind === 'video';
    startUpload({ transferId, conversationId, localUri, name, mime, kind, width, height, compressVideo });
  }
}

/** Stops the uploads of an unsent message. Returns its files with URIs that stay valid without them. */
export function moveUploadsToComposer(
  clientMessageId: string,
  files: OutgoingAttachment[],
): Promise<OutgoingAttachment[]> {
  const listUploadedFiles = async () => {
    const record = await getPendingOutgoingByClientMessageId(clientMessageId);
    return parseAttachmentMessage(record?.contentText).attachments;
  };
  return Promise.all(
    files.map(async (file, index) => {
      const findUploadedFile = async () => (await listUploadedFiles())[index];
      const retainedUri = await moveUploadToComposer(uploadIdOf(clientMessageId, index), findUploadedFile);
      return { ...file, localUri: retainedUri ?? file.localUri };
    }),
  );
}

const clientMessageIdOfUpload = (transferId: string) => {
  const end = transferId.lastIndexOf('_');
  return end === -1 ? transferId : transferId.slice(0, end);
};

/** Dismisses uploads whose message was sent, changed or discarded right before the app closed. */
export async function dismissUnusedUploads(): Promise<void> {
  const { transfers, dismissTransfer } = useAttachmentTransferStore.getState();
  // Read after the transfers, because a message or edit is stored before its uploads start.
  const [unsent, edits] = await Promise.all([
    listAllUnsentPendingOutgoing(getAccountDb()),
    listMessagePlans('message_files'),
  ]);
  const waiting = unsent.filter(({ attachmentTransferIds }) => attachmentTransferIds.length > 0);
  const usedIds = new Set([
    ...waiting.map(({ clientMessageId }) => clientMessageId),
    ...edits.map(({ planId }) => planId),
  ]);
  for (const { id, direction } of Object.values(transfers)) {
    if (direction === 'upload' && !usedIds.has(clientMessageIdOfUpload(id))) await dismissTransfer(id);
  }
}

/** Follows the uploads of unsent messages, including those restored after a restart. */
export function watchUploads(): void {
  useAttachmentTransferStore.subscribe(({ transfers }, previous) => {
    if (transfers === previous.transfers) return;
    for (const transfer of Object.values(transfers)) {
      if (transfer.direction !== 'upload') continue;
      if (previous.transfers[transfer.id]?.status === transfer.status) continue;
      const clientMessageId = clientMessageIdOfUpload(transfer.id);
      const logError = (error: unknown) =>
        log('applying the result of an upload failed', { clientMessageId, error });
      if (transfer.status === 'completed') finishUploads(clientMessageId).catch(logError);
      if (transfer.status === 'failed') {
        // Other error messages are for developers.
        const reason = getRefusalText(transfer.errorMessage) ?? UPLOAD_FAILED;
        markFailed(localPendingIdOf(clientMessageId), reason, 0).catch(logError);
      }
    }
  });
}
