import { perAccount } from '@/core/account-store';
import { isDecoyMode, ownUserId } from '@/core/this-account';
import type { ConversationReadUpdatedEvent, UnreadCountChangedEvent } from '@/model/server-events';
import { dismissNotificationsForConversation } from '@/session/notifications';
import { getMessageByDiscussionConversationId, updateDiscussionUnreadCount } from '@/storage/messages';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useUnreadStore } from '@/store/unread-store';
import { advanceReadCursors, isOwnReadEcho } from './read';
import { messageState } from './state';
import { updateRow } from './timelines';

/** What the server tells of what is unread: in one chat, and in all. */

const accountWork = perAccount(() => ({
  /** The newest count of a chat, while an older one is being stored: a burst of messages changes it as often. */
  counts: new Map<string, { next: number | null }>(),
  totals: { isRunning: false, isWantedAgain: false },
}));

export async function handleUnreadCountChanged(event: UnreadCountChangedEvent): Promise<void> {
  const { conversationId, unreadCount } = event;
  if (isDecoyMode()) return;
  const { counts } = accountWork();
  const underWay = counts.get(conversationId);
  if (underWay) {
    underWay.next = unreadCount;
    return;
  }
  const waiting: { next: number | null } = { next: unreadCount };
  counts.set(conversationId, waiting);
  try {
    while (waiting.next !== null && counts === accountWork().counts) {
      const count = waiting.next;
      waiting.next = null;
      await applyUnreadCount(conversationId, count);
    }
  } finally {
    counts.delete(conversationId);
  }
}

async function applyUnreadCount(conversationId: string, unreadCount: number): Promise<void> {
  const list = useConversationListStore.getState();
  await list.setUnreadCount(conversationId, unreadCount);
  if (unreadCount === 0) {
    await list.setUnreadMention(conversationId, false);
    void dismissNotificationsForConversation(conversationId);
  }
  void refreshTotals();
  const parent = await getMessageByDiscussionConversationId(conversationId);
  if (!parent) return;
  await updateDiscussionUnreadCount(parent.messageId, unreadCount);
  updateRow(parent.conversationId, parent.messageId, { discussionUnreadCount: unreadCount });
}

/** The account's unread totals; a burst of changes asks for them twice at most. */
async function refreshTotals(): Promise<void> {
  const { totals } = accountWork();
  totals.isWantedAgain = true;
  if (totals.isRunning) return;
  totals.isRunning = true;
  try {
    while (totals.isWantedAgain) {
      totals.isWantedAgain = false;
      await useUnreadStore.getState().refresh();
    }
  } finally {
    totals.isRunning = false;
  }
}

/** The own account has read a chat, here or on another device. */
export function handleConversationReadUpdated(event: ConversationReadUpdatedEvent): void {
  const { conversationId, sequence, lastReadSeq } = event;
  if (isDecoyMode()) return;
  void refreshTotals();
  const position = sequence ?? lastReadSeq;
  if (!position || isOwnReadEcho(conversationId, position)) return;
  const userId = ownUserId() ?? '';
  const readAt = new Date().toISOString();
  messageState.setState(({ readCursorsByConversation, readElsewhere }) => ({
    readElsewhere: { conversationId, sequence: position, tick: (readElsewhere?.tick ?? 0) + 1 },
    readCursorsByConversation: advanceReadCursors(readCursorsByConversation, [
      { conversationId, userId, sequence: position, readAt },
    ]),
  }));
}
