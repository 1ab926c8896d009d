import type { ByThread, ThreadLastMessage } from '@/features/groups/topics/topic-order';
import { attachmentPreviewText } from '@/model/contents/attachments';
import { stripMarkup } from '@/model/markup';
import type { ChatThread } from '@/model/types/groups';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { topicKeyOf } from '@/store/group-topics-store';
import { MAIN_THREAD_KEY, type ThreadReadMarks } from '@/store/thread-read-store';

export const timeOf = ({ createdAt }: MessageRow) => Date.parse(createdAt) || 0;
const threadKeyOf = ({ threadId }: MessageRow, topics: readonly ChatThread[]): string =>
  topicKeyOf(threadId, topics) ?? MAIN_THREAD_KEY;

const isFromOthers = (row: MessageRow) => !row.isOwn && row.senderId !== null && !row.isDeleted;

/** While its topic was open: the chat's own mark may end before it. */
export function wasSeenInThread(
  row: MessageRow,
  topics: readonly ChatThread[],
  marks: ThreadReadMarks | undefined,
): boolean {
  return timeOf(row) <= (marks?.byKey[threadKeyOf(row, topics)] ?? 0);
}

const isAbove = ({ sequence }: MessageRow, readTo: bigint) => sequence === null || BigInt(sequence) > readTo;

/** Where the unread messages of a thread begin, unless some may not be loaded. `rows` are its own. */
export function firstUnreadInThread(
  rows: readonly MessageRow[],
  { rows: all, hasMoreOlder }: Pick<ConversationTimeline, 'rows' | 'hasMoreOlder'>,
  topics: readonly ChatThread[],
  marks: ThreadReadMarks | undefined,
  readTo: bigint | null,
): MessageRow | undefined {
  if (readTo === null || (hasMoreOlder && all.every((row) => isAbove(row, readTo)))) return undefined;
  return rows.findLast(
    (row) => isFromOthers(row) && isAbove(row, readTo) && !wasSeenInThread(row, topics, marks),
  );
}

export interface ThreadFigures {
  lastActivity: ByThread<number>;
  unread: ByThread<number>;
}

/** How lively each thread is, and how much of it was not seen yet. Of the rows that are loaded. */
export function threadFigures(
  rows: readonly MessageRow[],
  topics: readonly ChatThread[],
  marks: ThreadReadMarks | undefined,
): ThreadFigures {
  const lastActivity: Record<string, number> = {};
  const unread: Record<string, number> = {};
  for (const row of rows) {
    const key = threadKeyOf(row, topics);
    const time = timeOf(row);
    lastActivity[key] = Math.max(lastActivity[key] ?? 0, time);
    if (!marks || !isFromOthers(row) || wasSeenInThread(row, topics, marks)) continue;
    const isOpen = marks.readTo === undefined ? time > marks.base : isAbove(row, marks.readTo);
    if (isOpen) unread[key] = (unread[key] ?? 0) + 1;
  }
  return { lastActivity, unread };
}

/** Up to when messages count as read when a chat opens at its first unread one, or with so many of them at its end. */
export function readBase(
  rows: readonly MessageRow[],
  { unreadAnchorSequence, unreadCount }: Pick<ConversationTimeline, 'unreadAnchorSequence' | 'unreadCount'>,
): number {
  const others = rows.filter(isFromOthers);
  const read = unreadAnchorSequence
    ? others.find(({ sequence }) => sequence && BigInt(sequence) < BigInt(unreadAnchorSequence))
    : others[unreadCount];
  return read ? timeOf(read) : 0;
}

export function lastMessages(
  rows: readonly MessageRow[],
  topics: readonly ChatThread[],
  nameOf: (senderId: string) => string | undefined,
): ByThread<ThreadLastMessage> {
  const last: Record<string, ThreadLastMessage> = {};
  for (const row of rows) {
    const key = threadKeyOf(row, topics);
    if (last[key] || row.systemNoticeType || row.isDeleted) continue;
    const caption = stripMarkup(row.renderText) ?? '';
    const text = row.attachments.length > 0 ? attachmentPreviewText(caption, row.attachments) : caption;
    last[key] = {
      author: row.isOwn ? 'Вы' : row.senderId ? (nameOf(row.senderId) ?? 'Участник') : '',
      text: text.replace(/\s+/g, ' ').trim(),
      at: timeOf(row),
    };
  }
  return last;
}

/** By thread, what can be searched in it, newest first. */
export function textsByThread(rows: readonly MessageRow[]): ByThread<readonly string[]> {
  const texts: Record<string, string[]> = {};
  for (const { threadId, renderText, systemNoticeType, isDeleted } of rows) {
    const text = stripMarkup(renderText)?.trim();
    if (!threadId || !text || systemNoticeType || isDeleted) continue;
    texts[threadId] ??= [];
    texts[threadId].push(text);
  }
  return texts;
}
