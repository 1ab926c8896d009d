/** What counts as unread in a chat are the newest messages of others, above the mark up to which the user has read. */

interface Countable {
  /** Sequences are decimal texts. */
  sequence: string;
  /** Of the message before, if that is known. */
  prevSequence?: string | null;
  /** Null for the server's own notices: they count only in the chat that has nothing else. */
  senderId: string | null;
  deletedAt: string | null;
}

const counted = <Message extends Countable>(
  messages: Message[],
  userId: string | null,
  isNoticesChat: boolean,
): Message[] =>
  messages.filter(
    ({ senderId, deletedAt }) => !deletedAt && senderId !== userId && (senderId !== null || isNoticesChat),
  );

/** How far the user has read, when so many messages are unread. Null: further up than these begin. */
export function markFromCount(
  newestFirst: Countable[],
  unreadCount: number,
  userId: string | null,
  isNoticesChat: boolean,
): string | null {
  if (unreadCount === 0) return newestFirst[0]?.sequence ?? null;
  const first = counted(newestFirst, userId, isNoticesChat)[unreadCount - 1];
  return first ? String(BigInt(first.sequence) - 1n) : null;
}

/** How many are unread above the mark. Null: others may be, between the mark and these newest ones. */
export function countFromMark(
  newest: Countable[],
  mark: bigint,
  userId: string | null,
  isNoticesChat: boolean,
): number | null {
  const isRead = (sequence: string) => BigInt(sequence) <= mark;
  if (!newest.some(({ sequence, prevSequence }) => isRead(prevSequence ?? sequence))) return null;
  return counted(newest, userId, isNoticesChat).filter(({ sequence }) => !isRead(sequence)).length;
}
