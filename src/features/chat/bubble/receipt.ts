import type { ConversationDetail, MessageRow, ReadCursor } from '@/messaging/types';

/** How far an own message got: to the other person, or to how many members. */
export type MessageReceipt = { kind: 'direct'; read: boolean } | { kind: 'group'; readCount: number };

type Cursors = Readonly<Record<string, ReadCursor>>;

export function hasRead(cursor: ReadCursor | undefined, sequence: string): boolean {
  return cursor !== undefined && BigInt(cursor.lastReadSeq) >= BigInt(sequence);
}

export function messageReceipt(
  row: MessageRow,
  detail: ConversationDetail | null,
  cursors: Cursors,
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
  const readers = Object.entries(cursors).filter(
    ([id, cursor]) => id !== row.senderId && hasRead(cursor, sequence),
  );
  return { kind: 'group', readCount: readers.length };
}
