import { getMessageErrorMessage } from '@/api/messages-api';
import { serverNow } from '@/core/clock';
import { AccountChangedError } from '@/core/current-account';
import { deleteMessageWithFiles, type QueuedChange } from '@/messaging/pending-operations';
import { parseAttachmentMessage } from '@/model/message-content';
import { ApiError } from '@/session/api-client';
import { hideMessagesLocally, rewriteMessages } from '@/storage/messages';
import { syncMessageChanges } from '../arriving/change-feed';
import { deletionRewrite } from '../decode';
import { refreshPreviewAfterDeletion, resetPreviewToLatestLocal } from '../previews';
import { unstoredRowsOf } from '../timeline/unstored-rows';
import type { ChangeResult } from '../types';
import { type MessageBefore, queueAndShow, readBeforeChange, restore, sendInOrder } from './own-changes';

/** Deletes the message for everyone. */
export const deleteMessageAction = (conversationId: string, messageId: string): Promise<ChangeResult> =>
  deleteOwn(conversationId, [messageId], () => refreshPreviewAfterDeletion(conversationId, messageId));

/** Deletes the user's own messages for everyone, the others only on this device. */
export async function deleteMessagesAction(
  conversationId: string,
  messages: { messageId: string; isOwn: boolean }[],
): Promise<ChangeResult> {
  const otherIds = messages.filter((message) => !message.isOwn).map((message) => message.messageId);
  if (otherIds.length > 0) {
    for (const messageId of otherIds) unstoredRowsOf(conversationId).delete(messageId);
    await hideMessagesLocally(otherIds);
  }
  const ownIds = messages.filter((message) => message.isOwn).map((message) => message.messageId);
  return deleteOwn(conversationId, ownIds, () => resetPreviewToLatestLocal(conversationId));
}

async function deleteOwn(
  conversationId: string,
  messageIds: string[],
  refreshPreview: () => Promise<void>,
): Promise<ChangeResult> {
  const before = await readBeforeChange(messageIds);
  const toDeletion = (targetId: string) => {
    const payload = { files: listFileIds(before.get(targetId)!) };
    return { kind: 'message_delete', conversationId, targetId, payload } as const;
  };
  const { queued } = await queueAndShow(messageIds.map(toDeletion), async () => {
    const deletedAt = new Date(serverNow()).toISOString();
    await rewriteMessages(
      messageIds.map((messageId) => deletionRewrite({ messageId, conversationId }, deletedAt)),
    );
    await refreshPreview();
  });
  const results = await Promise.all(
    messageIds.map((messageId, index) =>
      finishMessageDelete(conversationId, messageId, before.get(messageId)!, queued[index]!),
    ),
  );
  return results.find((result) => !result.ok) ?? { ok: true };
}

const listFileIds = ({ view }: MessageBefore) =>
  parseAttachmentMessage(view?.renderText).attachments.map(({ attachmentId }) => attachmentId);

async function finishMessageDelete(
  conversationId: string,
  messageId: string,
  before: MessageBefore,
  queuedChange: QueuedChange,
): Promise<ChangeResult> {
  let isDeleted = false;
  const onMessageDeleted = () => {
    isDeleted = true;
  };
  try {
    await sendInOrder(messageId, {
      queuedChange,
      request: () => deleteMessageWithFiles(conversationId, messageId, listFileIds(before), onMessageDeleted),
    });
    return { ok: true };
  } catch (error) {
    // A full device cannot queue the deletion of the files, but the message is gone.
    if (isDeleted || error instanceof AccountChangedError) return { ok: true };
    await restore(before);
    await resetPreviewToLatestLocal(conversationId);
    // Another device has already deleted the message. `restore` has brought it back here, and this sync
    // removes it again.
    if (error instanceof ApiError && error.status === 404) void syncMessageChanges(conversationId);
    return { ok: false, error: getMessageErrorMessage(error, 'delete') };
  }
}
