import type { ReadCursor } from '@/model/types/messages';
import { parseSequence } from '../timeline/chain';
import type { PeerReadCursor } from '../types';

/** By chat id and user id, how far each member has read. */
type Cursors = Record<string, Record<string, ReadCursor>>;

/** Cursors only move forward. Returns the same object if none did. */
export function advanceReadCursors(cursors: Cursors, updates: PeerReadCursor[]): Cursors {
  let next = cursors;
  for (const { conversationId, userId, sequence, readAt } of updates) {
    const position = parseSequence(sequence);
    const current = next[conversationId]?.[userId];
    if (position === null || (current && position <= (parseSequence(current.lastReadSeq) ?? -1n))) continue;
    next = {
      ...next,
      [conversationId]: { ...next[conversationId], [userId]: { lastReadSeq: sequence, readAt } },
    };
  }
  return next;
}
