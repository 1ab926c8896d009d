import { perAccount } from '@/core/account-store';
import { oncePerBurst } from '@/core/burst';
import type { UnreadCountChangedEvent } from '@/model/server-events';
import { dismissNotificationsForConversation } from '@/session/notifications';
import { getMessageByDiscussionConversationId, updateDiscussionUnreadCount } from '@/storage/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useUnreadStore } from '@/store/unread-store';

/** How much is unread: in one chat, and in all. */

const UNREAD_REFRESH_DELAY_MS = 400;

/** The newest count of a chat, while an older one is being stored: a burst of messages changes it as often. */
const accountCounts = perAccount(() => new Map<string, { next: number | null }>());

export async function handleUnreadCountChanged(event: UnreadCountChangedEvent): Promise<void> {
  const { conversationId, unreadCount } = event;
  const counts = accountCounts();
  const underWay = counts.get(conversationId);
  if (underWay) {
    underWay.next = unreadCount;
    return;
  }
  const waiting: { next: number | null } = { next: unreadCount };
  counts.set(conversationId, waiting);
  try {
    while (waiting.next !== null && counts === accountCounts()) {
      const count = waiting.next;
      waiting.next = null;
      refreshTotals();
      await showUnreadCount(conversationId, count);
      if (count === 0) void dismissNotificationsForConversation(conversationId);
    }
  } finally {
    counts.delete(conversationId);
  }
}

/** In the chat list, or for comments at the message that they are about. */
export async function showUnreadCount(conversationId: string, unreadCount: number): Promise<void> {
  const list = useConversationListStore.getState();
  const isListed = list.conversations.some((chat) => chat.conversationId === conversationId);
  const parent = isListed ? null : await getMessageByDiscussionConversationId(conversationId);
  if (parent) {
    await updateDiscussionUnreadCount(parent.messageId, unreadCount);
    return;
  }
  await list.setUnreadCount(conversationId, unreadCount);
  if (unreadCount === 0) await list.setUnreadMention(conversationId, false);
}

/** The account's unread totals, as the server counts them. */
export const refreshTotals = oncePerBurst(() => useUnreadStore.getState().refresh(), UNREAD_REFRESH_DELAY_MS);
