import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { ownReadMark, useMessageStore } from '@/store/message-store';
import { seenAboveReadMark } from '@/store/thread-read-store';
import type { ChatView } from '../chat-view';
import { stableKey } from '../rows/stable-key';
import { newestSequence } from '../rows/visible-rows';
import { findFirstUnread, findFirstUnreadInThread } from '../threads/thread-stats';
import { filterRowsByThread, mayHaveOlder, type ShownThreads } from '../threads/topic-view';
import type { ChatScrollPosition } from './scroll-positions';
import type { EntryPosition } from './timeline-list-types';

/** Keeps the last read message partly in view above the unread divider. */
export const UNREAD_GAP = 44;

export interface TimelineStart {
  /** Null for the end. */
  position: EntryPosition | null;
  unreadAnchorKey: string | null;
  /** Everything up to here was read before. */
  readTo: bigint;
}

/**
 * Returns how far the whole chat was read; null if that is unknown. The user's read mark alone may be far
 * before the first unread message, because their own messages do not move it.
 */
function getReadPosition(
  chatId: string,
  { unreadAnchorSequence, isAnchorEstimated }: ConversationTimeline,
): bigint | null {
  const readMark = ownReadMark(chatId);
  if (!unreadAnchorSequence || isAnchorEstimated) return readMark;
  const beforeUnread = BigInt(unreadAnchorSequence) - 1n;
  return readMark !== null && readMark > beforeUnread ? readMark : beforeUnread;
}

/** Returns whether the open topic has unread messages, after loading the newest messages of its chat. */
export async function hasUnreadInTopic(view: ChatView, threads: ShownThreads) {
  const { chatId } = view;
  if (!threads.isByTopic) return false;
  await useMessageStore.getState().returnToLiveTail(view.context());
  const readTo = ownReadMark(chatId);
  const rows = filterRowsByThread(useMessageStore.getState().byConversation[chatId]?.rows ?? [], threads);
  return readTo !== null && findFirstUnread(rows, { readTo, seen: seenAboveReadMark(chatId) }) !== undefined;
}

/**
 * A chat opens at the first unread message it displays, or else where the user left it, or else at its end. A
 * topic has its own first unread message, whatever is unread in others.
 */
export function getTimelineStart(
  chatId: string,
  timeline: ConversationTimeline,
  threads: ShownThreads,
  rows: MessageRow[],
  savedPosition: ChatScrollPosition | null,
  coveredTop: number,
): TimelineStart {
  const { isAnchorEstimated, unreadAnchorSequence, unreadCount } = timeline;
  const { isByTopic } = threads;
  const knownReadTo = getReadPosition(chatId, timeline);
  const readTo = knownReadTo ?? (unreadCount === 0 ? BigInt(newestSequence(rows) ?? 0) : 0n);
  const loadedHistory = { rows: timeline.rows, hasMoreOlder: isByTopic && mayHaveOlder(timeline, threads) };
  const firstUnreadInTopic =
    isByTopic && knownReadTo !== null
      ? findFirstUnreadInThread(rows, loadedHistory, { readTo, seen: seenAboveReadMark(chatId) })
      : undefined;
  const anchor =
    firstUnreadInTopic ?? rows.find(({ sequence }) => sequence !== null && sequence === unreadAnchorSequence);
  if (anchor) {
    const position = { key: stableKey(anchor), top: coveredTop + UNREAD_GAP };
    return { position, unreadAnchorKey: isAnchorEstimated ? null : anchor.key, readTo };
  }
  const isLoaded = savedPosition !== null && rows.some((row) => stableKey(row) === savedPosition.key);
  return {
    position: isLoaded ? { key: savedPosition.key, top: savedPosition.top } : null,
    unreadAnchorKey: null,
    readTo,
  };
}
