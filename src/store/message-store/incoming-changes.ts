import { createKeyedQueue } from '@/core/keyed-queue';
import { forThisAccount, ownUserId } from '@/core/this-account';
import { contentFields } from '@/model/message-content';
import { pendingIdOfRow } from '@/model/row-keys';
import type { DeletedMessageEvent, EditedMessageEvent, ReactionChangedEvent } from '@/model/server-events';
import { getLocalConversation } from '@/storage/conversations';
import {
  getMessageById,
  removeLocalReaction,
  setLocalReaction,
  updateMessageDeleted,
  updateMessageEdited,
  writeViews,
} from '@/storage/messages';
import { listPendingOperations } from '@/storage/pending-operations';
import { useConversationListStore } from '@/store/conversation-list-store';
import { unreadReactionMessageIds } from './arrival-marks';
import { openEnvelope, viewOf } from './decode';
import { newMessagesRead } from './new-messages';
import { refreshPreviewAfterEdit } from './preview-fields';
import { refreshPreviewAfterDeletion } from './previews';
import { showStoredReactions } from './reactions';
import { tombstoneFields } from './rows';
import { messageState } from './state';
import { updateRow, updateTimeline } from './timelines';
import { changeUnstored } from './unstored-rows';

/** What others, and the user's other devices, change of messages. */

const inEventOrder = createKeyedQueue();

/**
 * What happened to one message follows in its order, after the message itself: a bot may change its words while they
 * are still being read here.
 */
async function follow<Change extends { conversationId: string; messageId: string }>(
  event: Change,
  apply: (event: Change) => Promise<void>,
): Promise<void> {
  await inEventOrder(event.messageId, async () => {
    await newMessagesRead(event.conversationId);
    await apply(event);
  });
}

export const handleIncomingEdited = (event: EditedMessageEvent) => follow(event, applyEdit);
export const handleIncomingDeleted = (event: DeletedMessageEvent) => follow(event, applyDeletion);
export const handleReactionChanged = (event: ReactionChangedEvent) => follow(event, applyReaction);

/** The user's own words are newer than what the server knows. */
async function hasUnsentEdit(messageId: string): Promise<boolean> {
  const operations = await listPendingOperations();
  return operations.some(({ kind, targetId }) => kind === 'message_edit' && targetId === messageId);
}

async function applyEdit({ conversationId, messageId, ciphertext, editedAt }: EditedMessageEvent) {
  const record = await getMessageById(messageId);
  // Without its header the new text cannot be opened; the message comes whole with its page.
  if (!record || record.deletedAt || (await hasUnsentEdit(messageId))) return;
  const conversation = await getLocalConversation(conversationId);
  const result = await forThisAccount(
    openEnvelope({ ...record, ciphertext }, conversation?.type ?? 'direct'),
  );
  await writeViews([viewOf(record, result)]);
  // Last: once the time of the edit is stored, nobody looks for the new words again.
  await updateMessageEdited(messageId, ciphertext, editedAt);
  const { renderText, decodeStatus } = result;
  updateRow(conversationId, messageId, { ...contentFields(renderText), decodeStatus, editedAt });
  await refreshPreviewAfterEdit(conversationId, messageId, renderText, decodeStatus);
}

async function applyDeletion({ conversationId, messageId, deletedAt }: DeletedMessageEvent) {
  const record = await getMessageById(messageId);
  if (record) {
    await updateMessageDeleted(messageId, deletedAt);
    await writeViews([viewOf(record, { renderText: null, decodeStatus: 'tombstoned' }, deletedAt)]);
  }
  updateRow(conversationId, messageId, tombstoneFields);
  if (record) await refreshPreviewAfterDeletion(conversationId, messageId);
}

async function applyReaction(event: ReactionChangedEvent) {
  const { conversationId, messageId, userId, emoji, attachmentId } = event;
  if (emoji) await setLocalReaction(messageId, userId, emoji, attachmentId ?? undefined);
  else await removeLocalReaction(messageId, userId, attachmentId ?? undefined);
  await showStoredReactions(conversationId, messageId);

  const ownId = ownUserId();
  if (!emoji || !ownId || userId === ownId || attachmentId?.startsWith('poll:')) return;
  if (messageState.getState().activeConversationId === conversationId) return;
  if ((await getMessageById(messageId))?.senderId !== ownId) return;
  const unseen = unreadReactionMessageIds();
  unseen.set(conversationId, (unseen.get(conversationId) ?? new Set()).add(messageId));
  await useConversationListStore.getState().setUnreadReaction(conversationId, true);
}

/** The other person has deleted the chat for both, or the user has emptied it on another device. */
export function handleConversationCleared({ conversationId }: { conversationId: string }): void {
  changeUnstored(conversationId, () => null);
  updateTimeline(conversationId, ({ rows }) => ({
    rows: rows.filter((row) => pendingIdOfRow(row) !== null),
    hasMoreOlder: false,
    hasMoreNewer: false,
    pendingNewerCount: 0,
    unreadAnchorSequence: null,
  }));
}
