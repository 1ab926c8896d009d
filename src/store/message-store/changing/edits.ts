import { getMessageErrorMessage, editMessage as sendEdit } from '@/api/messages-api';
import { AccountChangedError } from '@/core/current-account';
import { isEncryptionRequired } from '@/crypto/e2e-state';
import { prepareEditedCiphertext } from '@/crypto/message-envelopes';
import { E2eKeyUnavailableError } from '@/crypto/writing-keys';
import type { QueuedChange } from '@/messaging/pending-operations';
import type { MessageAttachment } from '@/model/contents/attachments';
import { buildEditedContent } from '@/model/contents/edited-content';
import { parseAttachmentMessage } from '@/model/message-content';
import type { ConversationContext } from '@/model/types/timeline';
import { getActiveKeyVersion } from '@/storage/group-key-state';
import { rewriteMessages, updateMessageEdited } from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { failureMessage } from '@/store/failure-message';
import { createDevLogger } from '@/tools/dev-logger';
import { toCryptoConversationType, viewOf } from '../decode';
import { refreshPreviewAfterEdit } from '../preview-fields';
import type { ChangeResult, DecodeStatus } from '../types';
import { type MessageBefore, queueAndShow, readBeforeChange, restore, sendInOrder } from './own-changes';

const log = createDevLogger('message-store');

const OLD_FORMAT_ERROR = 'Редактирование зашифрованных сообщений пока не поддерживается';

/** The new text of a message, as stored and sent. */
interface Edit {
  conversationId: string;
  messageId: string;
  plaintext: string;
  ciphertext: string;
  editedAt: string;
}

/** Replaces the text and the files of a message, and keeps everything else. */
export async function editMessage(
  context: ConversationContext,
  messageId: string,
  text: string,
  attachments: MessageAttachment[],
): Promise<ChangeResult> {
  const { conversationId } = context;
  try {
    const before = (await readBeforeChange([messageId])).get(messageId)!;
    if (before.record?.cryptoFormat === 'DIRECT_RATCHET_V1') return { ok: false, error: OLD_FORMAT_ERROR };
    const plaintext = buildEditedContent(before.view?.renderText, text, attachments);
    const ciphertext = await encryptContent(context, plaintext, before);
    const editedAt = new Date().toISOString();
    const edit: Edit = { conversationId, messageId, plaintext, ciphertext, editedAt };
    const payload = { ciphertext, ...(await getKnownContent(messageId, before)) };
    const change = { conversationId, targetId: messageId, payload };
    const { queued } = await queueAndShow([{ kind: 'message_edit', ...change }], () => showEdit(edit));
    return await finishEdit(edit, before, queued[0]!);
  } catch (error) {
    if (error instanceof AccountChangedError) return { ok: true };
    log('editMessage failed', { conversationId, messageId, error });
    return { ok: false, error: failureMessage(error, getMessageErrorMessage(error, 'edit')) };
  }
}

/**
 * The versions of a message that the server may have when an edit arrives. If it has another one, another
 * device has edited the message, and `rebaseChange` merges the two edits.
 */
export interface KnownContent {
  /** Ids of the attachments before the first unsent edit. */
  files?: string[];
  /** Encrypted, oldest first. */
  texts?: string[];
}

/** Includes the versions recorded with a pending edit, which the new one replaces and builds on. */
async function getKnownContent(messageId: string, { record, view }: MessageBefore): Promise<KnownContent> {
  const pendingEdit = (await listPendingOperations()).findLast(
    ({ kind, targetId }) => kind === 'message_edit' && targetId === messageId,
  );
  const { files, texts = [] }: KnownContent = pendingEdit?.payload ?? {};
  const { attachments } = parseAttachmentMessage(view?.renderText);
  return {
    files: files ?? attachments.map(({ attachmentId }) => attachmentId),
    texts: record?.ciphertext ? [...texts, record.ciphertext] : texts,
  };
}

export async function encryptContent(
  { conversationId, conversationType, peerUserId }: ConversationContext,
  plaintext: string,
  { record }: Pick<MessageBefore, 'record'>,
): Promise<string> {
  // The key is in the header of the stored message. A full device may show a message without storing it.
  if (!record && (await isEncryptionRequired(conversationId))) throw new E2eKeyUnavailableError();
  return prepareEditedCiphertext({
    conversationId,
    conversationType: toCryptoConversationType(conversationType),
    peerUserId: peerUserId ?? undefined,
    keyVersion: await getActiveKeyVersion(conversationId),
    plaintext,
    original: {
      cryptoFormat: record?.cryptoFormat ?? 'STUB_V1',
      messageHeader: record?.messageHeader ?? null,
      senderId: record?.senderId ?? null,
    },
  });
}

async function showEdit({ conversationId, messageId, plaintext, ciphertext, editedAt }: Edit): Promise<void> {
  const decodeStatus = 'decoded';
  const view = viewOf({ messageId, conversationId }, { renderText: plaintext, decodeStatus });
  await rewriteMessages([{ changes: { ciphertext, editedAt }, view }]);
  await refreshPreviewAfterEdit(conversationId, messageId, plaintext, decodeStatus);
}

async function finishEdit(
  edit: Edit,
  before: MessageBefore,
  queuedChange: QueuedChange,
): Promise<ChangeResult> {
  const { conversationId, messageId, ciphertext, editedAt } = edit;
  try {
    const envelope = await sendInOrder(messageId, {
      queuedChange,
      request: () => sendEdit(conversationId, messageId, ciphertext),
    });
    if (envelope) {
      await updateMessageEdited(messageId, envelope.ciphertext ?? ciphertext, envelope.editedAt ?? editedAt);
    }
    return { ok: true };
  } catch (error) {
    if (error instanceof AccountChangedError) return { ok: true };
    await restore(before);
    const { renderText = null, decodeStatus = 'pending' } = before.view ?? {};
    await refreshPreviewAfterEdit(conversationId, messageId, renderText, decodeStatus as DecodeStatus);
    return { ok: false, error: getMessageErrorMessage(error, 'edit') };
  }
}
