/** Changes to messages by other users, and by the user's other devices. */
import { ownUserId, rejectIfAccountChanged } from '@/core/current-account';
import type { DeletedMessageEvent, EditedMessageEvent, ReactionChangedEvent } from '@/model/server-events';
import { getLocalConversation } from '@/storage/conversations';
import { getMessageById, removeLocalReaction, rewriteMessages, setLocalReaction } from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createKeyedQueue } from '@/tools/keyed-queue';
import { decryptEnvelope, deletionRewrite, viewOf } from '../decode';
import { refreshPreviewAfterEdit } from '../preview-fields';
import { refreshPreviewAfterDeletion } from '../previews';
import { messageState } from '../state';
import { tombstoneFields } from '../timeline/rows';
import { updateTimeline, updateUnstoredRows } from '../timeline/timelines';
import { unstoredRowsOf } from '../timeline/unstored-rows';
import { unreadReactionMessageIds } from './message-marks';
import { waitForNewMessages } from './new-messages';
import { dismissDeletedNotifications } from './notify';

const inEventOrder = createKeyedQueue();

/**
 * Applies the changes to one message in order, after the message itself: a bot may edit it while it is still
 * being processed here.
 */
async function applyInOrder<Change extends { conversationId: string; messageId: string }>(
  event: Change,
  apply: (event: Change) => Promise<void>,
): Promise<void> {
  await inEventOrder(event.messageId, async () => {
    await waitForNewMessages(event.conversationId);
    await apply(event);
  });
}

export const handleIncomingEdited = (event: EditedMessageEvent) => applyInOrder(event, applyEdit);
export const handleIncomingDeleted = (event: DeletedMessageEvent) => applyInOrder(event, applyDeletion);
export const handleReactionChanged = (event: ReactionChangedEvent) => applyInOrder(event, applyReaction);

/** Returns whether the user's own edit is newer than the server's version. */
async function hasUnsentEdit(messageId: string): Promise<boolean> {
  const operations = await listPendingOperations();
  return operations.some(({ kind, targetId }) => kind === 'message_edit' && targetId === messageId);
}

async function applyEdit({ conversationId, messageId, ciphertext, editedAt }: EditedMessageEvent) {
  const record = await getMessageById(messageId);
  // Without the header of its message, an edit cannot be decrypted. An unknown message arrives with its edit.
  if (!record || record.deletedAt || (await hasUnsentEdit(messageId))) return;
  const conversation = await getLocalConversation(conversationId);
  const result = await rejectIfAccountChanged(
    decryptEnvelope({ ...record, ciphertext }, conversation?.type ?? 'direct'),
  );
  await rewriteMessages([{ changes: { ciphertext, editedAt }, view: viewOf(record, result) }]);
  await refreshPreviewAfterEdit(conversationId, messageId, result.renderText, result.decodeStatus);
}

async function applyDeletion({ conversationId, messageId, deletedAt }: DeletedMessageEvent) {
  dismissDeletedNotifications(conversationId, [messageId]);
  if (await getMessageById(messageId)) {
    await rewriteMessages([deletionRewrite({ messageId, conversationId }, deletedAt)]);
    await refreshPreviewAfterDeletion(conversationId, messageId);
    return;
  }
  updateUnstoredRows(conversationId, (unstoredRows) => {
    const unstoredRow = unstoredRows.get(messageId);
    if (unstoredRow)
      unstoredRows.set(messageId, { ...unstoredRow, row: { ...unstoredRow.row, ...tombstoneFields } });
  });
}

async function applyReaction(event: ReactionChangedEvent) {
  const { conversationId, messageId, userId, emoji, attachmentId } = event;
  if (emoji) await setLocalReaction(messageId, userId, emoji, attachmentId ?? undefined);
  else await removeLocalReaction(messageId, userId, attachmentId ?? undefined);

  const ownId = ownUserId();
  const isVote = attachmentId?.startsWith('poll:');
  if (!emoji || isVote || !ownId || userId === ownId) return;
  if (messageState.getState().activeConversationId === conversationId) return;
  if ((await getMessageById(messageId))?.senderId !== ownId) return;
  const unseen = unreadReactionMessageIds();
  unseen.set(conversationId, (unseen.get(conversationId) ?? new Set()).add(messageId));
  await useConversationListStore.getState().setUnreadReaction(conversationId, true);
}

/** Updates an open chat after everything that was received in it has been deleted. */
export function handleConversationCleared(conversationId: string): void {
  const unstoredRows = unstoredRowsOf(conversationId);
  // Only received messages have a record. Those still being written stay.
  for (const [key, { record }] of unstoredRows) if (record) unstoredRows.delete(key);
  updateTimeline(conversationId, () => ({
    hasMoreOlder: false,
    hasMoreNewer: false,
    pendingNewerCount: 0,
    unreadAnchorSequence: null,
  }));
}
