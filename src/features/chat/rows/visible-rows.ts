import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';

const MEMBERSHIP_NOTICES = new Set(['ADDED_TO_GROUP', 'REMOVED_FROM_GROUP']);

const shownOf = new WeakMap<MessageRow[], { isChannel: boolean; shown: MessageRow[] }>();

/**
 * The rows a chat shows: no deleted ones, and not the notices that would only fill it. The same list for the same rows:
 * whoever looks through each new one and draws what he found would never come to rest.
 */
export function shownRows(rows: MessageRow[], detail: ConversationDetail | null): MessageRow[] {
  const isChannel = Boolean(detail?.isChannel);
  const known = shownOf.get(rows);
  if (known?.isChannel === isChannel) return known.shown;
  const hidden = (row: MessageRow) =>
    row.isDeleted ||
    row.systemNoticeType === 'CONTACT_JOINED' ||
    (isChannel && MEMBERSHIP_NOTICES.has(row.systemNoticeType ?? ''));
  const shown = rows.some(hidden) ? rows.filter((row) => !hidden(row)) : rows;
  shownOf.set(rows, { isChannel, shown });
  return shown;
}

/** Newest first, so the first one that reached the server. */
export function newestSequence(rows: MessageRow[]): string | null {
  return rows.find((row) => row.sequence)?.sequence ?? null;
}
