import { originalAuthorId } from '@/model/forward-item';
import { contentFields } from '@/model/message-content';
import { parseNotice } from '@/model/parsers/messages';
import { PLAIN_ROW } from '@/model/plain-row';
import { pendingRowKey } from '@/model/row-keys';
import type { MessageReaction } from '@/model/types/messages';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import type { LocalMessageRecord, MessageView, PendingOutgoingMessage } from '@/storage/types';
import { isDeepEqual } from '@/tools/is-deep-equal';
import { parseJson } from '@/tools/parse-json';
import { parseSendOptions } from '../sending/stored-send-options';
import type { DecodeStatus } from '../types';
import { compareSequences } from './chain';

export const EMPTY_TIMELINE: ConversationTimeline = {
  rows: [],
  opening: 0,
  readElsewhere: null,
  isLoadingInitial: true,
  isLoadingOlder: false,
  hasMoreOlder: true,
  isLoadingNewer: false,
  hasMoreNewer: false,
  pendingNewerCount: 0,
  unreadAnchorSequence: null,
  unreadAnchorPending: false,
  isAnchorEstimated: false,
  unreadCount: 0,
};

export function parseSystemNoticePayload(
  record: Pick<LocalMessageRecord, 'contentKind' | 'systemNoticePayload'>,
): MessageRow['systemNoticePayload'] {
  return record.contentKind === 'SYSTEM_NOTICE' ? parseNotice(parseJson(record.systemNoticePayload)) : null;
}

export const tombstoneFields = {
  ...contentFields(null),
  isDeleted: true,
  decodeStatus: 'tombstoned' as const,
  reactions: [],
  discussionConversationId: null,
  discussionCommentCount: null,
  discussionUnreadCount: null,
};

export function toRowFromMessage(
  record: LocalMessageRecord,
  view: Pick<MessageView, 'renderText' | 'decodeStatus'> | null | undefined,
  ownUserId: string | null,
  reactions: MessageReaction[] = [],
): MessageRow {
  const isDeleted = Boolean(record.deletedAt);
  const notice = parseSystemNoticePayload(record);
  return {
    key: record.messageId,
    messageId: record.messageId,
    clientMessageId: record.clientMessageId,
    sequence: record.sequence,
    senderId: record.senderId,
    isOwn: record.senderId !== null && record.senderId === ownUserId,
    createdAt: record.createdAt,
    editedAt: record.editedAt,
    isDeleted,
    decodeStatus: isDeleted ? 'tombstoned' : ((view?.decodeStatus as DecodeStatus) ?? 'pending'),
    ...contentFields(isDeleted ? null : (view?.renderText ?? null)),
    replyToMessageId: record.replyToMessageId,
    forwardedFromSenderId: originalAuthorId(record),
    threadId: record.threadId,
    viaBotUserId: record.viaBotUserId,
    viaBotKind: record.viaBotKind,
    pendingAttachments: [],
    attachmentTransferIds: [],
    systemNoticeType: notice?.type ?? null,
    systemNoticePayload: notice,
    sendStatus: 'delivered',
    retryCount: 0,
    errorMessage: null,
    reactions: isDeleted ? [] : reactions,
    discussionConversationId: isDeleted ? null : record.discussionConversationId,
    discussionCommentCount: isDeleted ? null : record.discussionCommentCount,
    discussionUnreadCount: isDeleted ? null : record.discussionUnreadCount,
  };
}

export function toRowFromPending(record: PendingOutgoingMessage, ownUserId: string | null): MessageRow {
  const { forwardedFromSenderId = null, viaBotUserId } = parseSendOptions(record);
  return {
    ...PLAIN_ROW,
    key: pendingRowKey(record.localPendingId),
    messageId: null,
    clientMessageId: record.clientMessageId,
    sequence: null,
    senderId: ownUserId ?? '',
    isOwn: true,
    createdAt: record.createdAt,
    ...contentFields(record.draftText),
    replyToMessageId: record.replyToMessageId,
    forwardedFromSenderId,
    threadId: record.threadId,
    viaBotUserId,
    pendingAttachments: record.attachments,
    attachmentTransferIds: record.attachmentTransferIds,
    sendStatus: record.sendStatus === 'sent' ? 'delivered' : record.sendStatus,
    retryCount: record.retryCount,
    errorMessage: record.lastErrorMessage,
  };
}

/**
 * Keeps the row objects, and the list itself, where nothing has changed: a row re-renders only when its
 * object changes.
 */
export function shareUnchangedRows(previous: MessageRow[], next: MessageRow[]): MessageRow[] {
  if (previous === next || previous.length === 0) return next;
  const previousByKey = new Map(previous.map((row) => [row.key, row]));
  const rows = next.map((row) => {
    const previousRow = previousByKey.get(row.key);
    return previousRow && isDeepEqual(previousRow, row) ? previousRow : row;
  });
  const isUnchanged = rows.length === previous.length && rows.every((row, index) => row === previous[index]);
  return isUnchanged ? previous : rows;
}

/**
 * Returns the same id for every version of the user's own message: the pending row, the server's echo and its
 * response.
 */
export const identityOf = ({ key, isOwn, clientMessageId }: MessageRow): string =>
  (isOwn && clientMessageId) || key;

/**
 * Inserts a row into a list sorted from newest to oldest: unsent rows come at the very end of the chat,
 * delivered ones at their sequence. Replaces earlier rows of the same message.
 */
export function insertTimelineRow(rows: MessageRow[], row: MessageRow): MessageRow[] {
  const identity = identityOf(row);
  const others = rows.filter((other) => identityOf(other) !== identity);
  const { sequence } = row;
  if (sequence === null) return [row, ...others];
  const index = others.findIndex(
    (other) => other.sequence !== null && compareSequences(other.sequence, sequence) < 0,
  );
  return index === -1 ? [...others, row] : [...others.slice(0, index), row, ...others.slice(index)];
}

/**
 * Sorts newest first: pending messages, then those of the server. A message that the server has refused is
 * sorted among these by its time, or after all that are loaded if it is older.
 */
export function sortRows(rows: MessageRow[]): MessageRow[] {
  const unsent = rows.filter((row) => row.sequence === null);
  if (unsent.length === 0) return rows;
  // Newest first.
  unsent.sort((a, b) => Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt));
  const isRefused = (row: MessageRow) => row.sendStatus === 'failed';
  const sorted = rows.filter((row) => row.sequence !== null);
  const timeOf = (row: MessageRow) => Date.parse(row.createdAt) || 0;
  for (const row of unsent.filter(isRefused).reverse()) {
    const index = sorted.findIndex((older) => timeOf(older) <= timeOf(row));
    sorted.splice(index < 0 ? sorted.length : index, 0, row);
  }
  return [...unsent.filter((row) => !isRefused(row)), ...sorted];
}

export const newestDelivered = (rows: MessageRow[]) =>
  rows.find((row): row is MessageRow & { sequence: string } => row.sequence !== null);

export const oldestDelivered = (rows: MessageRow[]) =>
  rows.findLast((row): row is MessageRow & { sequence: string } => row.sequence !== null);

/** Returns whether the new row continues what is shown; if not, messages in between were missed. */
export function continuesRows(rows: MessageRow[], record: LocalMessageRecord): boolean {
  const newest = newestDelivered(rows);
  if (!newest || !record.prevSequence) return true;
  if (compareSequences(record.sequence, newest.sequence) < 0) return true;
  return rows.some((row) => row.sequence === record.prevSequence);
}
