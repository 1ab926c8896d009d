import { getConversation } from '@/api/conversations-api';
import { createDevLogger } from '@/core/dev-logger';
import {
  encodeAttachmentMessage,
  encodePollMessage,
  parseAttachmentMessage,
  parsePollMessage,
} from '@/model/message-content';
import type { MessageAttachment, OutgoingAttachment } from '@/model/types/contents';
import type { ConversationContext } from '@/model/types/timeline';
import { getLocalConversation } from '@/storage/conversations';
import { getPendingOutgoingByClientMessageId, updatePendingOutgoingStatus } from '@/storage/messages';
import { storeFinishedContent } from '@/storage/messages/history';
import type { PendingOutgoingMessage } from '@/storage/types';
import { type AttachmentTransfer, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { contextOf } from './previews';
import { pendingRowKey } from './rows';
import type { GetStore } from './types';

const log = createDevLogger('message-store');

const CHAT_NOT_FOUND = 'Не удалось отправить: чат не найден';
const UPLOAD_WITHOUT_RESULT = 'Не удалось загрузить файл';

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

function toMessageAttachment(
  transfer: FinishedTransfer,
  file: OutgoingAttachment | undefined,
): MessageAttachment {
  const { attachmentId, keyB64, name, mime, kind, width, height, totalBytes, plainSize } = transfer;
  const { durationSeconds, waveform, thumb, poster, gif, audioTitle, audioArtist, audioCover } = file ?? {};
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

/** The text that carries the files: a poll gets its pictures in the order of its options. */
export function buildAttachmentContent(draftText: string, files: MessageAttachment[]): string {
  const poll = parsePollMessage(draftText);
  if (!poll) return encodeAttachmentMessage(parseAttachmentMessage(draftText).caption ?? '', files);
  const pictures = files.slice();
  return encodePollMessage({
    ...poll,
    options: poll.options.map(({ text, hasImage }) =>
      hasImage ? { text, image: pictures.shift() } : { text },
    ),
  });
}

/** Where an unsent message with files goes; null when neither the device nor the server knows the chat. */
async function resolveAttachmentDraftCryptoMeta(
  record: PendingOutgoingMessage,
): Promise<ConversationContext | null> {
  const { conversationId } = record;
  if (record.conversationType) {
    return {
      conversationId,
      conversationType: record.conversationType as ConversationContext['conversationType'],
      groupStateVersion: record.groupStateVersion ?? null,
      peerUserId: record.peerUserId ?? null,
    };
  }
  const local = await getLocalConversation(conversationId);
  if (local) return contextOf(local);
  const detail = await getConversation(conversationId).catch(() => null);
  return (
    detail && {
      conversationId,
      conversationType: detail.type as ConversationContext['conversationType'],
      groupStateVersion: detail.groupStateVersion ?? null,
      peerUserId: detail.participant?.id ?? null,
    }
  );
}

async function fail(
  get: GetStore,
  record: Pick<PendingOutgoingMessage, 'conversationId' | 'localPendingId'>,
  errorMessage: string,
  retryCount: number,
): Promise<void> {
  await updatePendingOutgoingStatus(record.localPendingId, 'failed', errorMessage, retryCount);
  get().updateRow(record.conversationId, pendingRowKey(record.localPendingId), {
    sendStatus: 'failed',
    errorMessage,
  });
}

const finalizing = new Set<string>();

/** Sends a message with files as soon as all of them lie on the server. */
export async function finishUploads(get: GetStore, clientMessageId: string): Promise<void> {
  const record = await getPendingOutgoingByClientMessageId(clientMessageId);
  if (!record || record.attachmentTransferIds.length === 0 || finalizing.has(clientMessageId)) return;
  const { transfers, dismissTransfer } = useAttachmentTransferStore.getState();
  const uploads = record.attachmentTransferIds.map((id) => transfers[id]);
  if (!uploads.every((upload) => upload?.status === 'completed')) return;
  finalizing.add(clientMessageId);
  try {
    const finished = uploads.filter((upload) => upload !== undefined && hasUploadResult(upload));
    if (finished.length < uploads.length) {
      await fail(get, record, UPLOAD_WITHOUT_RESULT, record.retryCount);
      return;
    }
    if (!(await resolveAttachmentDraftCryptoMeta(record))) {
      await fail(get, record, CHAT_NOT_FOUND, record.retryCount);
      return;
    }
    const files = finished.map((upload, index) =>
      toMessageAttachment(upload as FinishedTransfer, record.attachments[index]),
    );
    // The keys of the files live in the uploads' records, which may go only when the content is safe.
    await storeFinishedContent(record.localPendingId, buildAttachmentContent(record.draftText, files));
    for (const transferId of record.attachmentTransferIds) await dismissTransfer(transferId);
  } finally {
    finalizing.delete(clientMessageId);
  }
  await get().sendPending(record.conversationId);
}

const clientMessageIdOf = (transferId: string) => {
  const end = transferId.lastIndexOf('_');
  return end === -1 ? transferId : transferId.slice(0, end);
};

/** Follows the uploads of unsent messages, those restored after a restart included. */
export function watchUploads(get: GetStore): void {
  useAttachmentTransferStore.subscribe(({ transfers }, previous) => {
    if (transfers === previous.transfers) return;
    for (const transfer of Object.values(transfers)) {
      if (transfer.direction !== 'upload') continue;
      if (previous.transfers[transfer.id]?.status === transfer.status) continue;
      const clientMessageId = clientMessageIdOf(transfer.id);
      const ignore = (error: unknown) => log('upload not followed', { clientMessageId, error });
      if (transfer.status === 'completed') finishUploads(get, clientMessageId).catch(ignore);
      if (transfer.status !== 'failed') continue;
      const record = {
        conversationId: transfer.conversationId,
        localPendingId: `local-${clientMessageId}`,
      };
      fail(get, record, transfer.errorMessage ?? UPLOAD_WITHOUT_RESULT, 0).catch(ignore);
    }
  });
}
