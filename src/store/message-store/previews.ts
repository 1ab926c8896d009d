import { getMessages } from '@/api/messages-api';
import { perAccountAndMode } from '@/core/account-store';
import { contextOfRecord } from '@/messaging/chat-context';
import type { ConversationContext } from '@/model/types/timeline';
import { changeLocalConversation, getLocalConversation } from '@/storage/conversations';
import {
  getLatestNonDeletedMessage,
  getMessageById,
  getMessageViews,
  hideCallNoticesLocally,
  readChainDesc,
} from '@/storage/messages';
import type { LocalMessageRecord } from '@/storage/types';
import { useConversationListStore } from '@/store/conversation-list-store';
import { createDevLogger } from '@/tools/dev-logger';
import { loadPage } from './arriving/pages-in-flight';
import { storeEnvelopes } from './arriving/stored-messages';
import { GAP_FILL_MAX_PAGES, HISTORY_PAGE_MAX, HISTORY_PAGE_SIZE } from './constants';
import { getStoredResult, updateKeyState } from './decode';
import { showLocalNewMessages } from './history/catch-up';
import { deleteClearedHistory, fetchOlderHistoryPage } from './history/pages';
import {
  advancePreview,
  callPreviewFields,
  previewTextOf,
  refreshPreviewAfterEdit,
  scheduleListRepaint,
} from './preview-fields';
import { loadReadCursors } from './reading/read';
import { bySequenceDescending } from './timeline/chain';
import { parseSystemNoticePayload } from './timeline/rows';

const log = createDevLogger('message-store');

/** Chats whose last message is being requested. */
const getRefetchingChats = perAccountAndMode(() => new Set<string>());

/** Returns a chat's newest remaining message: the stored one, or else one fetched from the server. */
async function findLatestMessage(conversationId: string) {
  const stored = await getLatestNonDeletedMessage(conversationId);
  if (stored || getRefetchingChats().has(conversationId)) return stored;
  const conversation = await getLocalConversation(conversationId);
  if (!conversation) return null;
  await refreshConversationPreview(contextOfRecord(conversation));
  return getLatestNonDeletedMessage(conversationId);
}

/** Shows the newest remaining message of a chat in the chat list. */
export async function resetPreviewToLatestLocal(conversationId: string): Promise<void> {
  const message = await findLatestMessage(conversationId);
  const view = message && (await getMessageViews([message.messageId])).get(message.messageId);
  const decodeStatus = view?.decodeStatus ?? 'pending';
  const call = callPreviewFields({ systemNoticePayload: message && parseSystemNoticePayload(message) });
  await changeLocalConversation(conversationId, {
    lastMessageAt: message?.createdAt ?? null,
    lastMessageSequence: message?.sequence ?? null,
    lastMessageSenderId: message?.senderId ?? null,
    lastPreviewText: previewTextOf(view?.renderText ?? null),
    lastPreviewStatus: message ? decodeStatus : null,
    lastPreviewKind: call.previewKind,
    lastPreviewCallerId: call.previewCallerId,
    lastPreviewCallOutcome: call.previewCallOutcome,
  });
  await useConversationListStore.getState().refreshFromLocal([conversationId]);
  if (!message || decodeStatus !== 'pending') return;
  // Not awaited: its key may have to be fetched.
  decryptPreview(message).catch((error) => log('decrypting a preview failed', { conversationId, error }));
}

async function decryptPreview(message: LocalMessageRecord): Promise<void> {
  const { conversationId, messageId } = message;
  const conversation = await getLocalConversation(conversationId);
  const result = await getStoredResult(message, conversation?.type ?? null);
  if (result)
    await refreshPreviewAfterEdit(conversationId, messageId, result.renderText, result.decodeStatus);
}

export async function refreshPreviewAfterDeletion(conversationId: string, messageId: string): Promise<void> {
  const [conversation, message] = await Promise.all([
    getLocalConversation(conversationId),
    getMessageById(messageId),
  ]);
  if (!conversation?.lastMessageSequence || message?.sequence !== conversation.lastMessageSequence) return;
  await resetPreviewToLatestLocal(conversationId);
}

/**
 * Fetches older history until it contains a message that was not deleted, if the device has none. Returns
 * whether one was found.
 */
async function fetchOlderIfAllDeleted(context: ConversationContext): Promise<boolean> {
  const find = () => getLatestNonDeletedMessage(context.conversationId);
  if (await find()) return false; // nothing to fetch: the list shows it already
  for (let page = 0, hasMore = true; hasMore && page < GAP_FILL_MAX_PAGES; page++) {
    ({ hasMore } = await fetchOlderHistoryPage(context, HISTORY_PAGE_MAX));
    if (await find()) return true;
  }
  return false;
}

/** Like `fetchConversationPreview`, but never rejects. */
export const refreshConversationPreview = (context: ConversationContext): Promise<void> =>
  fetchConversationPreview(context).catch((error) =>
    log('refreshConversationPreview failed', { conversationId: context.conversationId, error }),
  );

/** Fetches the newest messages of a chat for its preview in the list. */
export async function fetchConversationPreview(context: ConversationContext): Promise<void> {
  const { conversationId, conversationType } = context;
  const refetching = getRefetchingChats();
  refetching.add(conversationId);
  try {
    await updateKeyState(context);
    if (conversationType !== 'system') void loadReadCursors(conversationId);
    const { records, results, isCleared } = await loadPage(conversationId, async () => {
      const [newest] = await readChainDesc(conversationId, null, 1);
      const page = await getMessages(conversationId, { limit: HISTORY_PAGE_SIZE, screenSized: true });
      const stored = await storeEnvelopes(page.messages, conversationType);
      return { ...stored, isCleared: await deleteClearedHistory(conversationId, page, newest?.sequence) };
    });
    const listedSequence = (await getLocalConversation(conversationId))?.lastMessageSequence;
    if (records.length === 0 && !isCleared) {
      // The app closed while the history was being cleared.
      if (listedSequence) await resetPreviewToLatestLocal(conversationId);
      return;
    }
    const isDeletedOrHidden = (record: LocalMessageRecord) =>
      Boolean(record.deletedAt || record.hiddenLocally);
    const visible = records.filter((record) => !isDeletedOrHidden(record)).sort(bySequenceDescending);
    const isLastMessageGone =
      isCleared || records.some((record) => record.sequence === listedSequence && isDeletedOrHidden(record));
    if (visible[0] && !isLastMessageGone) {
      await advancePreview(visible[0], results.get(visible[0].messageId));
      scheduleListRepaint(conversationId);
    } else {
      await resetPreviewToLatestLocal(conversationId);
      if (await fetchOlderIfAllDeleted(context)) await resetPreviewToLatestLocal(conversationId);
    }
    // An open chat does not show them yet, and their events will not add them, because they are already
    // stored.
    await showLocalNewMessages(conversationId);
  } finally {
    refetching.delete(conversationId);
  }
}

/** Hides the notices of one call, or of all calls, on this device only. */
export async function hideCallNotices(callId?: string): Promise<void> {
  const hiddenNotices = await hideCallNoticesLocally(callId);
  for (const conversationId of new Set(hiddenNotices.map((location) => location.conversationId))) {
    await resetPreviewToLatestLocal(conversationId).catch((error) =>
      log('rebuilding a preview failed', { conversationId, error }),
    );
  }
}
