import type { ConversationDetail } from '@/model/types/chats';
import type { MessageRow } from '@/model/types/timeline';

const MEMBERSHIP_NOTICES = new Set(['ADDED_TO_GROUP', 'REMOVED_FROM_GROUP']);

const visibleRowsCache = new WeakMap<MessageRow[], { isChannel: boolean; visible: MessageRow[] }>();

/**
 * Returns the rows that a chat displays, without deleted messages and notices that would only be clutter. The
 * same rows give the same list: effects that run for each new list and cause a render would otherwise loop.
 */
export function filterVisibleRows(rows: MessageRow[], detail: ConversationDetail | null): MessageRow[] {
  const isChannel = Boolean(detail?.isChannel);
  const cached = visibleRowsCache.get(rows);
  if (cached?.isChannel === isChannel) return cached.visible;
  const isHidden = (row: MessageRow) =>
    row.isDeleted ||
    row.systemNoticeType === 'CONTACT_JOINED' ||
    (isChannel && MEMBERSHIP_NOTICES.has(row.systemNoticeType ?? ''));
  const visible = rows.some(isHidden) ? rows.filter((row) => !isHidden(row)) : rows;
  visibleRowsCache.set(rows, { isChannel, visible });
  return visible;
}

/** Rows are newest first, so this is the first one that has reached the server. */
export function newestSequence(rows: MessageRow[]): string | null {
  return rows.find((row) => row.sequence)?.sequence ?? null;
}
