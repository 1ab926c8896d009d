import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';

const MEMBERSHIP_NOTICES = new Set(['ADDED_TO_GROUP', 'REMOVED_FROM_GROUP']);

/** The rows a chat shows: no deleted ones, and not the notices that would only fill it. */
export function shownRows(rows: MessageRow[], detail: ConversationDetail | null): MessageRow[] {
  const hidden = (row: MessageRow) =>
    row.isDeleted ||
    row.systemNoticeType === 'CONTACT_JOINED' ||
    (Boolean(detail?.isChannel) && MEMBERSHIP_NOTICES.has(row.systemNoticeType ?? ''));
  return rows.some(hidden) ? rows.filter((row) => !hidden(row)) : rows;
}

/** Newest first, so the first one that reached the server. */
export function newestSequence(rows: MessageRow[]): string | null {
  return rows.find((row) => row.sequence)?.sequence ?? null;
}
