import { perAccountAndMode } from '@/core/account-store';
import { resetKeyRequestDelays } from '@/crypto/chat-keys';
import { isBeingSent } from '@/messaging/chat-texts';
import type { ConversationContext } from '@/model/types/timeline';
import { findFirstUnread } from '../reading/read';
import { messageState } from '../state';
import { redecodeAwaitingKey, rowsOf, updateTimeline } from '../timeline/timelines';

/**
 * How many of the most recently opened chats keep their timelines in memory, besides those with unsent
 * messages.
 */
const RETAINED_TIMELINES = 8;

/** The most recently activated chats, oldest first. */
const getRecentChats = perAccountAndMode(() => new Set<string>());

/** Makes a chat the active one, and drops the messages of chats that have not been opened for long. */
export function setActiveConversation(
  conversationId: string | null,
  context: ConversationContext | null = null,
): void {
  const { activeConversationId } = messageState.getState();
  if (activeConversationId && activeConversationId !== conversationId) forgetReadAnchor(activeConversationId);
  const evicted = new Set<string>();
  if (conversationId) {
    const recentChatIds = getRecentChats();
    recentChatIds.delete(conversationId);
    recentChatIds.add(conversationId);
    for (const oldChatId of [...recentChatIds].slice(0, -RETAINED_TIMELINES)) {
      if (isBeingSent(rowsOf(oldChatId)[0])) continue; // the chat list shows it
      recentChatIds.delete(oldChatId);
      evicted.add(oldChatId);
    }
  }
  messageState.setState((state) => ({
    byConversation: Object.keys(state.byConversation).some((id) => evicted.has(id))
      ? Object.fromEntries(Object.entries(state.byConversation).filter(([id]) => !evicted.has(id)))
      : state.byConversation,
    activeConversationId: conversationId,
    activeConversationMeta: conversationId ? context : null,
    activeConversationAtBottom: true,
  }));
  if (!conversationId) return;
  resetKeyRequestDelays(conversationId);
  // The rows stay unreadable until the next attempt.
  redecodeAwaitingKey(conversationId).catch(() => {});
}

/** Lets a chat that was read to its end open there the next time, not where its unread messages started. */
function forgetReadAnchor(conversationId: string): void {
  updateTimeline(conversationId, ({ rows, hasMoreNewer }) =>
    hasMoreNewer || findFirstUnread(conversationId, rows)
      ? null
      : { unreadAnchorSequence: null, unreadCount: 0 },
  );
}

export function setActiveConversationAtBottom(atBottom: boolean): void {
  messageState.setState((state) =>
    state.activeConversationAtBottom === atBottom ? state : { activeConversationAtBottom: atBottom },
  );
}
