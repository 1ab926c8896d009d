import { mentionedNames } from '@/model/mentions';
import type { ConversationDetail } from '@/model/types/chats';
import type { ReadCursor } from '@/model/types/messages';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';

/** Who has read the user's message: the other person, or how many members. */
export type MessageReceipt =
  | { kind: 'direct'; read: boolean }
  /** `mentionReadCount` counts the readers mentioned in the message; null if it mentions no one. */
  | { kind: 'group'; readCount: number; mentionReadCount: number | null };

type Cursors = Readonly<Record<string, ReadCursor>>;

export function hasRead(cursor: ReadCursor | undefined, sequence: string): boolean {
  return cursor !== undefined && BigInt(cursor.lastReadSeq) >= BigInt(sequence);
}

/**
 * Returns whether `cursor.readAt` is when this message was read. A cursor only stores when it last moved,
 * which is when the reader read the newest message up to it, not counting their own.
 */
export function hasExactReadTime(
  { key }: MessageRow,
  readerId: string,
  cursor: ReadCursor,
  { rows, hasMoreNewer }: Pick<ConversationTimeline, 'rows' | 'hasMoreNewer'>,
): boolean {
  const isLoadedUpToCursor = !hasMoreNewer || rows.some(({ sequence }) => sequence === cursor.lastReadSeq);
  const newestRead = rows.find(
    ({ senderId, sequence }) =>
      senderId !== null && senderId !== readerId && sequence !== null && hasRead(cursor, sequence),
  );
  return isLoadedUpToCursor && newestRead?.key === key;
}

/** Returns members who joined after the message and cannot see it, though their cursor may be past it. */
export function findMembersJoinedAfter(detail: ConversationDetail, { createdAt }: MessageRow): Set<string> {
  const members = detail.historyVisibleToNewMembers ? [] : (detail.members ?? []);
  return new Set(members.filter(({ joinedAt }) => joinedAt > createdAt).map(({ userId }) => userId));
}

export function getMessageReceipt(
  row: MessageRow,
  detail: ConversationDetail | null,
  cursors: Cursors,
  /** User ids by mention token. */
  mentions: Readonly<Record<string, string>> = {},
): MessageReceipt | null {
  const { sequence } = row;
  if (!row.isOwn || row.isDeleted || row.systemNoticeType || !sequence || row.sendStatus !== 'delivered')
    return null;
  if (!detail) return null;
  if (detail.isSaved) return { kind: 'direct', read: true };
  if (detail.type !== 'group') {
    const peerId = detail.participant?.id;
    return peerId ? { kind: 'direct', read: hasRead(cursors[peerId], sequence) } : null;
  }
  const joinedLater = findMembersJoinedAfter(detail, row);
  const readers = new Set(
    Object.keys(cursors).filter((id) => !joinedLater.has(id) && hasRead(cursors[id], sequence)),
  );
  readers.delete(row.senderId ?? '');
  const mentioned = findMentionedUserIds(row.renderText ?? '', mentions);
  mentioned.delete(row.senderId ?? '');
  return {
    kind: 'group',
    readCount: readers.size,
    mentionReadCount: mentioned.size > 0 ? [...mentioned].filter((id) => readers.has(id)).length : null,
  };
}

export function findMentionedUserIds(text: string, mentions: Readonly<Record<string, string>>): Set<string> {
  const names = [...mentionedNames(text)].filter((name) => Object.hasOwn(mentions, name));
  return new Set(names.map((name) => mentions[name]!));
}
