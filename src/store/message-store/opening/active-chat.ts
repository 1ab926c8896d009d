import { perWorld } from '@/core/account-store';
import { forgetMissedKeys } from '@/crypto/chat-keys';
import { isOnItsWay } from '@/messaging/chat-texts';
import type { ConversationContext } from '@/model/types/timeline';
import { findFirstUnread } from '../reading/read';
import { messageState } from '../state';
import { redecodeAwaitingKey, rowsOf, updateTimeline } from '../timeline/timelines';

/** So many of the chats opened last keep their timelines in memory, and those in which something waits to be sent. */
const RETAINED_TIMELINES = 8;

/** The chats activated last, oldest first. */
const worldOrder = perWorld(() => new Set<string>());

/** Puts a chat in front, and forgets the messages of chats that nobody has looked at for long. */
export function setActiveConversation(
  conversationId: string | null,
  context: ConversationContext | null = null,
): void {
  const { activeConversationId } = messageState.getState();
  if (activeConversationId && activeConversationId !== conversationId) forgetReadAnchor(activeConversationId);
  const evicted = new Set<string>();
  if (conversationId) {
    const order = worldOrder();
    order.delete(conversationId);
    order.add(conversationId);
    for (const oldest of [...order].slice(0, -RETAINED_TIMELINES)) {
      if (isOnItsWay(rowsOf(oldest)[0])) continue; // the list of chats shows it
      order.delete(oldest);
      evicted.add(oldest);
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
  forgetMissedKeys(conversationId);
  // The rows stay unreadable until the next try.
  redecodeAwaitingKey(conversationId).catch(() => {});
}

/** A chat that was read to its end opens there the next time, not where its unread messages had begun. */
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
