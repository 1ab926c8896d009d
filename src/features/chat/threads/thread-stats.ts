/** All rows are in the order of the timeline: newest first. */
import type { ByThread, ThreadLastMessage } from '@/features/groups/topics/topic-order';
import { attachmentPreviewText } from '@/model/contents/attachments';
import { stripMarkup } from '@/model/markup';
import type { ChatThread } from '@/model/types/groups';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { topicKeyOf } from '@/store/group-topics-store';
import { MAIN_THREAD_KEY, type ThreadReadMarks, wasSeen } from '@/store/thread-read-store';

const timeOf = ({ createdAt }: MessageRow) => Date.parse(createdAt) || 0;

export const threadKeyOf = ({ threadId }: MessageRow, topics: readonly ChatThread[]): string =>
  topicKeyOf(threadId, topics) ?? MAIN_THREAD_KEY;

const isFromOthers = (row: MessageRow) => !row.isOwn && row.senderId !== null && !row.isDeleted;

/** Returns the first unread message among these rows of a thread. */
export const findFirstUnread = (
  rows: readonly MessageRow[],
  marks: ThreadReadMarks,
): MessageRow | undefined => rows.findLast((row) => isFromOthers(row) && !wasSeen(row, marks));

/** Like `findFirstUnread`, but returns undefined if older unread messages may not be loaded yet. */
export function findFirstUnreadInThread(
  rows: readonly MessageRow[],
  { rows: allRows, hasMoreOlder }: Pick<ConversationTimeline, 'rows' | 'hasMoreOlder'>,
  marks: ThreadReadMarks,
): MessageRow | undefined {
  const includesAllUnread =
    !hasMoreOlder || allRows.some(({ sequence }) => sequence && BigInt(sequence) <= marks.readTo + 1n);
  return includesAllUnread ? findFirstUnread(rows, marks) : undefined;
}

export interface ThreadStats {
  lastActivity: ByThread<number>;
  unread: ByThread<number>;
}

/** Returns the time of the last message in each thread, and how many of its loaded messages are unread. */
export function getThreadStats(
  rows: readonly MessageRow[],
  topics: readonly ChatThread[],
  marks: ThreadReadMarks | undefined,
): ThreadStats {
  const lastActivity: Record<string, number> = {};
  const unread: Record<string, number> = {};
  for (const row of rows) {
    const key = threadKeyOf(row, topics);
    const time = timeOf(row);
    lastActivity[key] = Math.max(lastActivity[key] ?? 0, time);
    if (marks && isFromOthers(row) && !wasSeen(row, marks)) unread[key] = (unread[key] ?? 0) + 1;
  }
  return { lastActivity, unread };
}

/** Returns how far a chat was read, based on its first unread message, or else on the unread count. */
export function getInitialReadPosition(
  rows: readonly MessageRow[],
  { unreadAnchorSequence, unreadCount }: Pick<ConversationTimeline, 'unreadAnchorSequence' | 'unreadCount'>,
): bigint {
  if (unreadAnchorSequence) return BigInt(unreadAnchorSequence) - 1n;
  const newestRead = rows.filter(isFromOthers)[unreadCount]; // follows the unread ones
  return BigInt(newestRead?.sequence ?? 0);
}

export function getLastMessages(
  rows: readonly MessageRow[],
  topics: readonly ChatThread[],
  nameOf: (senderId: string) => string | undefined,
): ByThread<ThreadLastMessage> {
  const lastMessages: Record<string, ThreadLastMessage> = {};
  for (const row of rows) {
    const key = threadKeyOf(row, topics);
    if (lastMessages[key] || row.systemNoticeType || row.isDeleted) continue;
    const caption = stripMarkup(row.renderText) ?? '';
    const text = row.attachments.length > 0 ? attachmentPreviewText(caption, row.attachments) : caption;
    const senderName = row.senderId ? (nameOf(row.senderId) ?? 'Участник') : '';
    lastMessages[key] = {
      author: row.isOwn ? 'Вы' : senderName,
      text: text.replace(/\s+/g, ' ').trim(),
      at: timeOf(row),
    };
  }
  return lastMessages;
}

/** Returns the searchable texts of each thread, newest first. */
export function groupTextsByThread(rows: readonly MessageRow[]): ByThread<readonly string[]> {
  const texts: Record<string, string[]> = {};
  for (const { threadId, renderText, systemNoticeType, isDeleted } of rows) {
    const text = stripMarkup(renderText)?.trim();
    if (!threadId || !text || systemNoticeType || isDeleted) continue;
    texts[threadId] ??= [];
    texts[threadId].push(text);
  }
  return texts;
}
