/** Unread counts, per chat and in total. */
import { useSyncExternalStore } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { perAccount } from '@/core/account-store';
import { debouncePerAccount } from '@/core/debounce';
import { getLocalInboxState } from '@/messaging/inbox-state';
import { createInboxPageCheck } from '@/messaging/inbox-sync';
import type { UnreadCountChangedEvent } from '@/model/server-events';
import { dismissNotificationsForConversation } from '@/session/notifications';
import {
  getMessageByDiscussionConversationId,
  hasUnsentReadMark,
  updateDiscussionUnreadCount,
} from '@/storage/messages';
import type { LocalConversationRecord } from '@/storage/types';
import { noteUnreadMutation, useConversationListStore } from '@/store/conversation-list-store';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { useUnreadStore } from '@/store/unread-store';
import { combineCleanups } from '@/tools/listeners';
import { messageState } from '../state';
import { rowsOf } from '../timeline/timelines';
import { isAtLiveEnd, isChatInView } from './visibility';

const UNREAD_REFRESH_DELAY_MS = 400;

interface ServerCount {
  unreadCount: number;
  /**
   * Resolves with whether a sync has reported this count or a newer one. If not, the sync that follows each
   * event will.
   */
  isOutdated(): Promise<boolean>;
}

/**
 * By chat, the newest count, which waits while an older one is being stored: a burst of messages brings many.
 */
const accountCounts = perAccount(() => new Map<string, { next: ServerCount | null }>());

export async function handleUnreadCountChanged(event: UnreadCountChangedEvent): Promise<void> {
  const { conversationId, unreadCount, inboxRevision } = event;
  noteUnreadMutation(); // immediately: an inbox page in flight may be older
  const hasReceivedPage = createInboxPageCheck();
  const isOutdated = async () => {
    const { revision } = await getLocalInboxState();
    if (revision && inboxRevision && BigInt(inboxRevision) <= BigInt(revision)) return true;
    return hasReceivedPage();
  };
  const newest = { unreadCount, isOutdated };
  const counts = accountCounts();
  const running = counts.get(conversationId);
  if (running) {
    running.next = newest;
    return;
  }
  const queue: { next: ServerCount | null } = { next: newest };
  counts.set(conversationId, queue);
  try {
    while (queue.next !== null && counts === accountCounts()) {
      const { unreadCount: count, isOutdated } = queue.next;
      queue.next = null;
      refreshUnreadTotals();
      // The count is too high if the user sees the messages arrive, or if the server has not received the
      // read mark yet. The next sync corrects it.
      const isBeingRead = isChatInView(conversationId) && isAtLiveEnd(conversationId);
      const isTooHigh = count > 0 && (isBeingRead || (await hasUnsentReadMark(conversationId)));
      if (!isTooHigh) await showUnreadCount(conversationId, count, isOutdated);
      if (count === 0) void dismissNotificationsForConversation(conversationId);
    }
  } finally {
    counts.delete(conversationId);
  }
}

type ListedChat = Pick<LocalConversationRecord, 'conversationId' | 'unreadCount'>;

/**
 * Returns how many messages of a chat the user has not seen. Its read mark may end before messages that were
 * read in one of its threads.
 */
export function countUnseenMessages({ conversationId, unreadCount }: ListedChat): number {
  const marks = useBotThreadReadStore.getState().byChat[conversationId];
  if (!marks?.seen.size) return unreadCount;
  const deleted = rowsOf(conversationId).filter((row) => row.isDeleted); // the server does not count these
  const deletedSequences = new Set(deleted.map(({ sequence }) => sequence));
  const seen = [...marks.seen].filter(
    (position) => position > marks.readTo && !deletedSequences.has(String(position)),
  );
  return Math.max(0, unreadCount - seen.length);
}

const subscribeToUnseen = (listener: () => void) =>
  combineCleanups(useBotThreadReadStore.subscribe(listener), messageState.subscribe(listener));

/**
 * Returns what `select` derives from the number of unseen messages in each chat. It also updates when a
 * message that the user has seen is deleted or expires.
 */
export function useUnseenCounts<Result>(
  select: (countUnseen: (chat: ListedChat) => number) => Result,
): Result {
  const getSnapshot = useShallow(() => select(countUnseenMessages));
  return useSyncExternalStore(subscribeToUnseen, () => getSnapshot(null));
}

/** Updates the count in the chat list or, for comments, on the message they belong to. */
export async function showUnreadCount(
  conversationId: string,
  unreadCount: number,
  isOutdated?: () => Promise<boolean>,
): Promise<void> {
  const list = useConversationListStore.getState();
  const isListed = list.conversations.some((chat) => chat.conversationId === conversationId);
  const parent = isListed ? null : await getMessageByDiscussionConversationId(conversationId);
  if (parent) {
    await updateDiscussionUnreadCount(parent.messageId, unreadCount);
    return;
  }
  if (await isOutdated?.()) return list.refreshFromLocal([conversationId]);
  await list.setUnreadCount(conversationId, unreadCount);
  if (unreadCount === 0) await list.setUnreadMention(conversationId, false);
}

/** Refreshes the account's unread totals, as counted by the server. */
export const refreshUnreadTotals = debouncePerAccount(
  () => useUnreadStore.getState().refresh(),
  UNREAD_REFRESH_DELAY_MS,
);

const sumUnmutedUnread = (chats: LocalConversationRecord[]) =>
  chats.reduce((sum, { muted, unreadCount }) => sum + (muted ? 0 : unreadCount), 0);

/**
 * Refreshes the badge when chats are muted, archived or hidden: it leaves them out, and no event reports the
 * new number.
 */
export function subscribeToUnmutedChats(): void {
  useConversationListStore.subscribe(({ conversations, isComplete }, { conversations: before }) => {
    if (!isComplete || conversations === before) return; // at startup, the app requests the number anyway
    if (sumUnmutedUnread(conversations) !== sumUnmutedUnread(before)) refreshUnreadTotals();
  });
}
