import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { ownReadMark } from '@/store/message-store';
import type { ChatPosition } from './positions';
import { stableKey } from './stable-key';
import type { EntryPlace } from './timeline-list-types';
import { newestSequence } from './visible-rows';

/** The last read message stays partly in view above the rule. */
export const UNREAD_GAP = 44;

export interface TimelineStart {
  /** Null: the end. */
  place: EntryPlace | null;
  unreadAnchorKey: string | null;
  unreadCount: number;
  /** Everything up to here has been read before. */
  readTo: bigint;
}

/** A chat opens at its first unread message, else where the reader left it, else at its end. */
export function chooseStart(
  chatId: string,
  { unreadAnchorSequence, isPlaceGuessed, unreadCount }: ConversationTimeline,
  rows: MessageRow[],
  left: ChatPosition | null,
  coveredTop: number,
  isByTopic = false,
): TimelineStart {
  const anchor = unreadAnchorSequence ? rows.find((row) => row.sequence === unreadAnchorSequence) : undefined;
  const nothingUnread = unreadCount === 0 ? BigInt(newestSequence(rows) ?? 0) : 0n;
  const readTo = ownReadMark(chatId) ?? nothingUnread;
  if (anchor?.sequence) {
    // Own messages do not move the mark, which may end far above. But before the first one of a topic others may wait.
    const mayOthersWait = isPlaceGuessed || (isByTopic && ownReadMark(chatId) !== null);
    return {
      place: { key: stableKey(anchor), top: coveredTop + UNREAD_GAP },
      unreadAnchorKey: isPlaceGuessed ? null : anchor.key,
      unreadCount,
      readTo: mayOthersWait ? readTo : BigInt(anchor.sequence) - 1n,
    };
  }
  const isThere = left !== null && rows.some((row) => stableKey(row) === left.key);
  return {
    place: isThere ? { key: left.key, top: left.top } : null,
    unreadAnchorKey: null,
    unreadCount,
    readTo,
  };
}
