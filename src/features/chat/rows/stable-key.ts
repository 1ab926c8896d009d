import type { MessageRow } from '@/model/types/timeline';
import { botDraftKeyOf } from '@/store/bot-draft-store';

/**
 * Returns a list key that stays the same when a row is replaced: the user's own messages keep their client id
 * once confirmed, and a bot's message keeps the key of the draft that the user watched being written.
 */
export function stableKey(row: MessageRow): string {
  if (row.isOwn) return row.clientMessageId ?? row.key;
  return (row.messageId && botDraftKeyOf(row.messageId)) || row.key;
}
