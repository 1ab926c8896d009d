/** Unread messages are the newest ones from others, after the mark up to which the user has read. */

interface Countable {
  /** Sequences are decimal strings. */
  sequence: string;
  /** Of the previous message, if known. */
  prevSequence?: string | null;
  /** Null for notices from the server, which count only in the notices chat. */
  senderId: string | null;
  deletedAt: string | null;
}

const filterCounted = <Message extends Countable>(
  messages: Message[],
  userId: string | null,
  isNoticesChat: boolean,
): Message[] =>
  messages.filter(
    ({ senderId, deletedAt }) => !deletedAt && senderId !== userId && (senderId !== null || isNoticesChat),
  );

/** Returns how far the user has read, given the unread count, or null if that is before these messages. */
export function findReadMark(
  newestFirst: Countable[],
  unreadCount: number,
  userId: string | null,
  isNoticesChat: boolean,
): string | null {
  if (unreadCount === 0) return newestFirst[0]?.sequence ?? null;
  const oldestUnread = filterCounted(newestFirst, userId, isNoticesChat)[unreadCount - 1];
  return oldestUnread ? String(BigInt(oldestUnread.sequence) - 1n) : null;
}

/**
 * Counts the unread messages after the mark. Returns null if more messages may lie between the mark and these
 * newest ones.
 */
export function countUnreadAfter(
  newest: Countable[],
  mark: bigint,
  userId: string | null,
  isNoticesChat: boolean,
): number | null {
  const isRead = (sequence: string) => BigInt(sequence) <= mark;
  if (!newest.some(({ sequence, prevSequence }) => isRead(prevSequence ?? sequence))) return null;
  return filterCounted(newest, userId, isNoticesChat).filter(({ sequence }) => !isRead(sequence)).length;
}
