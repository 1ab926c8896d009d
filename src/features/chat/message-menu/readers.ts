import type { ConversationDetail } from '@/model/types/chats';
import type { ReadCursor } from '@/model/types/messages';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useMessageStore } from '@/store/message-store';
import { type ChatPeople, useChatState, useChatView } from '../chat-view';
import { wholeMessageReactions } from '../rows/reactions';
import { findMembersJoinedAfter, findMentionedUserIds, hasExactReadTime, hasRead } from '../rows/receipt';

export interface Reader {
  userId: string;
  /** Null if unknown: the user only reacted, or has since read a newer message. */
  readAt: string | null;
  reaction: string | null;
  isMentioned: boolean;
}

/** Returns who has read a group message or reacted to it, latest reader first. */
export function getReaders(
  row: MessageRow,
  detail: ConversationDetail | null,
  cursors: Readonly<Record<string, ReadCursor>>,
  mentions: ChatPeople['mentions'],
  timeline: Pick<ConversationTimeline, 'rows' | 'hasMoreNewer'>,
): Reader[] {
  const { sequence } = row;
  if (detail?.type !== 'group' || detail.isChannel || detail.isSaved || !sequence || row.systemNoticeType)
    return [];
  const reactions = new Map(wholeMessageReactions(row).map(({ userId, emoji }) => [userId, emoji]));
  const mentioned = findMentionedUserIds(row.renderText ?? '', mentions);
  const joinedLater = findMembersJoinedAfter(detail, row);
  const memberIds = (detail.members ?? [])
    .map(({ userId }) => userId)
    .filter((id) => id !== row.senderId && !joinedLater.has(id));
  // Reactions remain when their users leave the group.
  return [...new Set([...memberIds, ...reactions.keys()])]
    .filter((userId) => hasRead(cursors[userId], sequence) || reactions.has(userId))
    .map((userId) => ({
      userId,
      readAt: hasRead(cursors[userId], sequence) ? (cursors[userId]?.readAt ?? null) : null,
      reaction: reactions.get(userId) ?? null,
      isMentioned: mentioned.has(userId),
    }))
    .sort((a, b) => compareTexts(b.readAt ?? '', a.readAt ?? ''))
    .map((reader) => {
      // Once someone reads further, only the time of the newer message is known.
      const cursor = cursors[reader.userId];
      const isExactTime = cursor && hasExactReadTime(row, reader.userId, cursor, timeline);
      return isExactTime ? reader : { ...reader, readAt: null };
    });
}

function compareTexts(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}

const NO_CURSORS: Record<string, ReadCursor> = {};
const EMPTY_TIMELINE = { rows: [], hasMoreNewer: false };

export function useReaders(row: MessageRow): Reader[] {
  const { chatId } = useChatView();
  const detail = useChatState((state) => state.detail);
  const mentions = useChatState(({ people }) => people.mentions);
  const cursors = useMessageStore((state) => state.readCursorsByConversation[chatId] ?? NO_CURSORS);
  const timeline = useMessageStore((state) => state.byConversation[chatId] ?? EMPTY_TIMELINE);
  return getReaders(row, detail, cursors, mentions, timeline);
}
