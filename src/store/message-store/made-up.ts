import { ownUserId, refuseDecoy } from '@/core/this-account';
import { editedContent } from '@/model/contents/edited-content';
import { contentFields } from '@/model/message-content';
import { pendingRowKey } from '@/model/row-keys';
import type { MessageRow } from '@/model/types/timeline';
import { buildDecoyOutgoingRow } from '@/session/decoy-data';
import { changeMadeUpChat, useConversationListStore } from '@/store/conversation-list-store';
import { setActiveConversation, setActiveConversationAtBottom } from './active-chat';
import { liveArrivalIds } from './arrival-marks';
import { ingestPushedMessages } from './arrivals';
import { handleIncomingDeleted } from './incoming-changes';
import { madeUpRowsOf } from './made-up-rows';
import { flushPendingOutgoing } from './outbox';
import { previewTextOf } from './preview-fields';
import { placeRow, tombstoneFields } from './rows';
import { searchConversationHistory } from './search';
import { removeRows, rowsOf, timelineOf, updateRow, updateRows, updateTimeline } from './timelines';
import type { MessageVerbs } from './verbs';

/**
 * What can be done with messages behind the decoy PIN. Whatever the outbox and the queue of changes would keep for a
 * better line is done in memory alone; the rest fails as it does on a broken line.
 */

/** The list shows the newest message that is left. */
async function refreshPreview(conversationId: string) {
  const last = rowsOf(conversationId).find(({ messageId, isDeleted }) => messageId && !isDeleted);
  changeMadeUpChat(conversationId, {
    lastMessageAt: last?.createdAt ?? null,
    lastMessageSequence: last?.sequence ?? null,
    lastMessageSenderId: last?.senderId ?? null,
    lastPreviewText: previewTextOf(last?.renderText ?? null),
    lastPreviewStatus: last?.decodeStatus ?? null,
  });
  await useConversationListStore.getState().refreshFromLocal([conversationId]);
}

function react(
  conversationId: string,
  messageId: string,
  emoji: string | null,
  attachmentId?: string | null,
) {
  const userId = ownUserId();
  if (!userId) return;
  const isFormer = (reaction: MessageRow['reactions'][number]) =>
    reaction.userId === userId && (reaction.attachmentId ?? null) === (attachmentId ?? null);
  updateRows(conversationId, (row) => {
    if (row.messageId !== messageId) return row;
    const others = row.reactions.filter((reaction) => !isFormer(reaction));
    return { ...row, reactions: emoji ? [...others, { userId, emoji, attachmentId }] : others };
  });
}

const nothing = async () => {};
const refuse = async () => {
  refuseDecoy();
  return '';
};

export const madeUpVerbs: MessageVerbs = {
  setActiveConversation,
  setActiveConversationAtBottom,
  searchConversationHistory,
  // These stop by themselves, or go on with the real account's work.
  flushPendingOutgoing,
  handleIncomingDeleted,
  ingestPushedMessages,

  preloadConversation: nothing,
  openConversation: async ({ conversationId }) => void madeUpRowsOf(conversationId),
  loadOlderHistory: nothing,
  prefetchOlderHistory: nothing,
  loadNewerHistory: nothing,
  returnToLiveTail: nothing,
  resyncActiveConversation: nothing,
  refreshConversationPreview: nothing,
  async jumpToMessage({ conversationId }, messageId) {
    const index = rowsOf(conversationId).findIndex((row) => row.messageId === messageId);
    return index === -1 ? null : index;
  },

  prepareToSend: () => {},
  async sendMessage(
    { conversationId },
    text,
    replyToMessageId = null,
    forwardedFromSenderId = null,
    files = [],
  ) {
    madeUpRowsOf(conversationId);
    if (!timelineOf(conversationId)) refuseDecoy();
    const row = {
      ...buildDecoyOutgoingRow(text),
      replyToMessageId,
      forwardedFromSenderId,
      pendingAttachments: files, // shared from another app
    };
    liveArrivalIds.add(row.key).add(row.clientMessageId!);
    updateTimeline(conversationId, ({ rows }) => ({ rows: placeRow(rows, row) }));
    return null;
  },
  retrySend: nothing,
  discardPendingMessage: async (conversationId, localPendingId) =>
    removeRows(conversationId, [pendingRowKey(localPendingId)]),

  async editMessage({ conversationId }, messageId, text, attachments) {
    const before = rowsOf(conversationId).find((row) => row.messageId === messageId);
    const content = contentFields(editedContent(before?.renderText, text, attachments));
    updateRow(conversationId, messageId, { ...content, editedAt: new Date().toISOString() });
    await refreshPreview(conversationId);
    return { ok: true };
  },
  // Made-up chats keep no files.
  editWithFiles: (context, messageId, text, attachments) =>
    madeUpVerbs.editMessage(context, messageId, text, attachments),
  deleteMessageAction: (conversationId, messageId) =>
    madeUpVerbs.deleteMessagesAction(conversationId, [{ messageId, isOwn: true }]),
  async deleteMessagesAction(conversationId, messages) {
    for (const { messageId, isOwn } of messages) {
      if (isOwn) updateRow(conversationId, messageId, tombstoneFields);
      else removeRows(conversationId, [messageId]);
    }
    await refreshPreview(conversationId);
    return { ok: true };
  },
  setReaction: async (conversationId, messageId, emoji, attachmentId) =>
    react(conversationId, messageId, emoji, attachmentId),
  clearReaction: async (conversationId, messageId, attachmentId) =>
    react(conversationId, messageId, null, attachmentId),

  openMessageDiscussion: refuse,
  disableMessageDiscussion: async () => refuseDecoy(),
  markDiscussionRead: async () => refuseDecoy(),
};
