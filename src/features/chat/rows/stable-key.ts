import type { MessageRow } from '@/model/types/timeline';
import { draftKeyOf } from '@/store/bot-draft-store';

/**
 * An own message keeps its place while it is confirmed: its client id outlives the pending row. That of a bot has the
 * place where it was written before the reader's eyes.
 */
export function stableKey(row: MessageRow): string {
  if (row.isOwn) return row.clientMessageId ?? row.key;
  return (row.messageId && draftKeyOf(row.messageId)) || row.key;
}
