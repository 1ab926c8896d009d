import type { MessageRow } from '@/model/types/timeline';
import { getDecoyRows } from '@/session/decoy-data';
import { FRESH_TIMELINE } from './rows';
import { rowsOf, timelineOf, updateTimeline } from './timelines';

/** A made-up chat as it was left, newest first. Of a real one there is nothing behind the decoy PIN. */
export function madeUpRowsOf(conversationId: string): MessageRow[] {
  const rows = timelineOf(conversationId) ? [] : getDecoyRows(conversationId);
  if (rows.length > 0) {
    const whole = { ...FRESH_TIMELINE, rows, isLoadingInitial: false, hasMoreOlder: false };
    updateTimeline(conversationId, () => whole, { create: true });
  }
  return rowsOf(conversationId);
}
