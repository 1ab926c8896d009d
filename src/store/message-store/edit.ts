import {
  deleteMessage,
  getMessageErrorMessage,
  removeMessageReaction,
  editMessage as sendEdit,
  setMessageReaction,
} from '@/api/messages-api';
import { createDevLogger } from '@/core/dev-logger';
import { LateAnswerError, ownUserId, signInGuard } from '@/core/this-account';
import { prepareEditedCiphertext } from '@/crypto/message-envelopes';
import {
  inChangeOrder,
  queueMessageDelete,
  queueMessageEdit,
  queueReactionClear,
  queueReactionSet,
} from '@/messaging/pending-operations';
import { encodeAttachmentMessage } from '@/model/message-content';
import type { MessageReaction } from '@/model/types/messages';
import type { MessageRow } from '@/model/types/timeline';
import { ApiError, isRetriableRequestFailure } from '@/session/api-client';
import { getActiveKeyVersion } from '@/storage/group-key-state';
import {
  deleteMessageViews,
  hideMessagesLocally,
  removeLocalReaction,
  replaceReactionsForMessage,
  setLocalReaction,
  upsertMessages as storeRecords,
  updateMessageDeleted,
  updateMessageEdited,
} from '@/storage/messages';
import {
  readReactions,
  readStoredMessages,
  readViews,
  type StoredMessage,
  writeViews,
} from '@/storage/messages/history';
import { deletePendingOperation, listPendingOperations } from '@/storage/pending-operations';
import type { MessageView, PendingOperation } from '@/storage/types';
import { deleteStoredAttachment } from '@/store/attachment-transfer-store';
import { toCryptoConversationType, viewOf } from './decode';
import { refreshPreviewAfterEdit } from './preview-fields';
import { contentFields, tombstoneFields } from './rows';
import { deletionsUnderWay, editsUnderWay } from './stored-messages';
import type { ChangeResult, DecodeStatus, EditActions, Slice } from './types';

const log = createDevLogger('message-store');

const OLD_FORMAT_ERROR = 'Редактирование зашифрованных сообщений пока не поддерживается';

/** A message as it was before a change that the server may refuse. */
interface Before {
  record: StoredMessage | undefined;
  view: MessageView | undefined;
  row: MessageRow | undefined;
}

/** What has just reached the server makes an older change that still waits for it worthless. */
async function dropQueued(messageId: string, kinds: PendingOperation['kind'][]): Promise<void> {
  for (const { kind, operationId, targetId } of await listPendingOperations()) {
    if (targetId === messageId && kinds.includes(kind)) await deletePendingOperation(operationId);
  }
}

/**
 * Requests about one message leave in the order of the user's changes; `replaced` are the older ones that need not
 * follow. What comes of them concerns nobody who has signed in meanwhile: his database may hold the same message.
 */
async function sendInOrder<T>(
  messageId: string,
  replaced: PendingOperation['kind'][],
  request: () => Promise<T>,
): Promise<T> {
  const checkSignIn = signInGuard();
  return inChangeOrder(messageId, async () => {
    checkSignIn();
    // A failure for which nobody waits any more is a late answer, too.
    const result = await request().finally(checkSignIn);
    await dropQueued(messageId, replaced);
    return result;
  });
}

export const createEditSlice: Slice<EditActions> = (_set, get) => {
  const rowOf = (conversationId: string, messageId: string) =>
    get().byConversation[conversationId]?.rows.find((row) => row.messageId === messageId);

  async function remember(conversationId: string, messageIds: string[]): Promise<Map<string, Before>> {
    const [records, views] = await Promise.all([readStoredMessages(messageIds), readViews(messageIds)]);
    return new Map(
      messageIds.map((id) => [
        id,
        { record: records.get(id), view: views.get(id), row: rowOf(conversationId, id) },
      ]),
    );
  }

  async function restore(conversationId: string, messageId: string, { record, view, row }: Before) {
    if (record) await storeRecords([record]);
    if (view) await writeViews([view]);
    else if (record) await deleteMessageViews([messageId]);
    if (row) get().updateRow(conversationId, messageId, row);
  }

  async function showEdit(
    conversationId: string,
    messageId: string,
    text: string,
    ciphertext: string,
    editedAt: string,
  ): Promise<void> {
    await updateMessageEdited(messageId, ciphertext, editedAt);
    await writeViews([viewOf({ messageId, conversationId }, { renderText: text, decodeStatus: 'decoded' })]);
    get().updateRow(conversationId, messageId, {
      ...contentFields(text),
      editedAt,
      decodeStatus: 'decoded',
    });
    await refreshPreviewAfterEdit(conversationId, messageId, text, 'decoded');
  }

  async function finishEdit(
    conversationId: string,
    messageId: string,
    ciphertext: string,
    editedAt: string,
    before: Before,
  ): Promise<ChangeResult> {
    try {
      const envelope = await sendInOrder(messageId, ['message_edit'], () =>
        sendEdit(conversationId, messageId, ciphertext),
      );
      await updateMessageEdited(
        messageId,
        envelope?.ciphertext ?? ciphertext,
        envelope?.editedAt ?? editedAt,
      );
      return { ok: true };
    } catch (error) {
      if (error instanceof LateAnswerError) return { ok: true };
      if (isRetriableRequestFailure(error)) {
        await queueMessageEdit(conversationId, messageId, ciphertext);
        return { ok: true };
      }
      await restore(conversationId, messageId, before);
      await refreshPreviewAfterEdit(
        conversationId,
        messageId,
        before.view?.renderText ?? null,
        (before.view?.decodeStatus as DecodeStatus) ?? 'pending',
      );
      return { ok: false, error: getMessageErrorMessage(error, 'edit') };
    }
  }

  async function tombstone(conversationId: string, before: Map<string, Before>): Promise<void> {
    const deletedAt = new Date().toISOString();
    for (const messageId of before.keys()) {
      deletionsUnderWay.add(messageId);
      await updateMessageDeleted(messageId, deletedAt);
    }
    await writeViews(
      [...before.keys()].map((messageId) =>
        viewOf({ messageId, conversationId }, { renderText: null, decodeStatus: 'tombstoned' }, deletedAt),
      ),
    );
    get().updateRows(conversationId, (row) =>
      row.messageId && before.has(row.messageId) ? { ...row, ...tombstoneFields } : row,
    );
  }

  async function finishMessageDelete(
    conversationId: string,
    messageId: string,
    before: Before,
  ): Promise<ChangeResult> {
    try {
      await sendInOrder(messageId, ['message_edit', 'message_delete', 'reaction_set', 'reaction_clear'], () =>
        deleteMessage(conversationId, messageId),
      );
      return { ok: true };
    } catch (error) {
      if (error instanceof LateAnswerError) return { ok: true };
      if (isRetriableRequestFailure(error)) {
        await queueMessageDelete(conversationId, messageId);
        return { ok: true };
      }
      await restore(conversationId, messageId, before);
      await get().resetPreviewToLatestLocal(conversationId);
      // Deleted on another device a moment ago: the changes of the chat tell it once more.
      if (error instanceof ApiError && error.status === 404) void get().syncMessageChanges(conversationId);
      return { ok: false, error: getMessageErrorMessage(error, 'delete') };
    } finally {
      deletionsUnderWay.delete(messageId);
    }
  }

  async function showStoredReactions(conversationId: string, messageId: string): Promise<void> {
    const reactions = (await readReactions([messageId])).get(messageId) ?? [];
    get().updateRow(conversationId, messageId, { reactions });
  }

  let lastChange = 0;
  /** The latest change of each message's reactions; an answer to an older one shows what is over. */
  const reactionChanges = new Map<string, number>();
  /** The latest one to the message as a whole: only that one may have to wait for the server. */
  const wholeReactionChanges = new Map<string, number>();

  async function changeReaction(
    conversationId: string,
    messageId: string,
    attachmentId: string | null | undefined,
    changeLocally: (userId: string) => Promise<void>,
    request: () => Promise<MessageReaction[] | null>,
    queue: () => Promise<void>,
  ): Promise<void> {
    const before = (await readReactions([messageId])).get(messageId) ?? [];
    const change = ++lastChange;
    reactionChanges.set(messageId, change);
    if (!attachmentId) wholeReactionChanges.set(messageId, change);
    const isLatest = () => reactionChanges.get(messageId) === change;
    const userId = ownUserId();
    if (userId) await changeLocally(userId);
    await showStoredReactions(conversationId, messageId);
    try {
      const replaced: PendingOperation['kind'][] = attachmentId ? [] : ['reaction_set', 'reaction_clear'];
      const reactions = await sendInOrder(messageId, replaced, request);
      if (!reactions || !isLatest()) return;
      await replaceReactionsForMessage(messageId, reactions);
      await showStoredReactions(conversationId, messageId);
    } catch (error) {
      if (error instanceof LateAnswerError) return;
      if (isRetriableRequestFailure(error)) {
        // Votes and reactions to single files stay on this device until the next reload.
        if (wholeReactionChanges.get(messageId) === change) await queue();
        return;
      }
      if (isLatest()) {
        await replaceReactionsForMessage(messageId, before);
        await showStoredReactions(conversationId, messageId);
      }
      throw error;
    }
  }

  return {
    async editMessage(context, messageId, text, attachments) {
      const { conversationId } = context;
      try {
        const before = (await remember(conversationId, [messageId])).get(messageId)!;
        if (before.record?.cryptoFormat === 'DIRECT_RATCHET_V1')
          return { ok: false, error: OLD_FORMAT_ERROR };
        const plaintext = attachments.length > 0 ? encodeAttachmentMessage(text, attachments) : text;
        const ciphertext = await prepareEditedCiphertext({
          conversationId,
          conversationType: toCryptoConversationType(context.conversationType),
          peerUserId: context.peerUserId ?? undefined,
          keyVersion: await getActiveKeyVersion(conversationId),
          plaintext,
          original: {
            cryptoFormat: before.record?.cryptoFormat ?? 'STUB_V1',
            messageHeader: before.record?.messageHeader ?? null,
            senderId: before.record?.senderId ?? null,
          },
        });
        const editedAt = new Date().toISOString();
        editsUnderWay.set(messageId, editedAt);
        try {
          await showEdit(conversationId, messageId, plaintext, ciphertext, editedAt);
          return await finishEdit(conversationId, messageId, ciphertext, editedAt, before);
        } finally {
          if (editsUnderWay.get(messageId) === editedAt) editsUnderWay.delete(messageId);
        }
      } catch (error) {
        log('editMessage failed', { conversationId, messageId, error });
        return { ok: false, error: getMessageErrorMessage(error, 'edit') };
      }
    },

    async deleteMessageAction(conversationId, messageId) {
      const files = rowOf(conversationId, messageId)?.attachments ?? [];
      const before = await remember(conversationId, [messageId]);
      await tombstone(conversationId, before);
      await get().refreshPreviewAfterDeletion(conversationId, messageId);
      const result = await finishMessageDelete(conversationId, messageId, before.get(messageId)!);
      if (result.ok) {
        for (const { attachmentId } of files) {
          deleteStoredAttachment(attachmentId).catch((error) =>
            log('file of a deleted message stays', { attachmentId, error }),
          );
        }
      }
      return result;
    },

    async deleteMessagesAction(conversationId, messages) {
      const others = messages.filter((message) => !message.isOwn).map((message) => message.messageId);
      if (others.length > 0) {
        await hideMessagesLocally(others);
        get().removeRows(conversationId, others);
      }
      const own = messages.filter((message) => message.isOwn).map((message) => message.messageId);
      const before = await remember(conversationId, own);
      if (own.length > 0) await tombstone(conversationId, before);
      await get().resetPreviewToLatestLocal(conversationId);
      const results = await Promise.all(
        own.map((messageId) => finishMessageDelete(conversationId, messageId, before.get(messageId)!)),
      );
      return results.find((result) => !result.ok) ?? { ok: true };
    },

    setReaction: (conversationId, messageId, emoji, attachmentId) =>
      changeReaction(
        conversationId,
        messageId,
        attachmentId,
        (userId) => setLocalReaction(messageId, userId, emoji, attachmentId ?? undefined),
        () => setMessageReaction(conversationId, messageId, emoji, attachmentId ?? undefined),
        () => queueReactionSet(conversationId, messageId, emoji),
      ),

    clearReaction: (conversationId, messageId, attachmentId) =>
      changeReaction(
        conversationId,
        messageId,
        attachmentId,
        (userId) => removeLocalReaction(messageId, userId, attachmentId ?? undefined),
        async () => {
          await removeMessageReaction(conversationId, messageId, attachmentId ?? undefined);
          return null;
        },
        () => queueReactionClear(conversationId, messageId),
      ),
  };
};
