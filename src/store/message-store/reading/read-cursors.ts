import type { ReadCursor } from '@/model/types/messages';
import { parseSequence } from '../timeline/chain';
import type { PeerReadCursor } from '../types';

/** By chat id and user id, how far each member has read. */
type Cursors = Record<string, Record<string, ReadCursor>>;

/** Cursors only move forward. Returns the same object if none did. */
export function advanceReadCursors(cursors: Cursors, updates: PeerReadCursor[]): Cursors {
  let advanced = cursors;
  for (const { conversationId, userId, sequence, readAt } of updates) {
    const position = parseSequence(sequence);
    if (position === null) continue;
    const current = advanced[conversationId]?.[userId];
    const isOutdated = current && position <= (parseSequence(current.lastReadSeq) ?? -1n);
    if (isOutdated) continue;
    advanced = {
      ...advanced,
      [conversationId]: { ...advanced[conversationId], [userId]: { lastReadSeq: sequence, readAt } },
    };
  }
  return advanced;
}
