import type { MessageRow } from '@/model/types/timeline';
import { botDraftKeyOf } from '@/store/bot-draft-store';

/**
 * Keeps messages in place: the user's own keep their client id when the pending row is confirmed, and a bot's
 * message replaces the draft that the user watched being written.
 */
export function stableKey(row: MessageRow): string {
  if (row.isOwn) return row.clientMessageId ?? row.key;
  return (row.messageId && botDraftKeyOf(row.messageId)) || row.key;
}
