import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { useConversationListStore } from '@/store/conversation-list-store';
import { UNREAD_ANCHOR_MAX } from '@/store/message-store';
import type { ChatView } from '../contract';
import { stableKey } from './entries';
import type { ChatPosition } from './positions';
import type { EntryPlace } from './timeline-list-types';
import { newestSequence } from './visible-rows';

/** The last read message stays partly in view above the rule. */
const UNREAD_GAP = 44;

export interface TimelineStart {
  /** Null: the end. */
  place: EntryPlace | null;
  unreadAnchorKey: string | null;
  unreadCount: number;
  /** Everything up to here has been read before. */
  readTo: bigint;
}

/** A chat opens at its first unread message, else where the reader left it, else at its end. */
export function chooseStart(
  view: ChatView,
  { unreadAnchorSequence }: ConversationTimeline,
  rows: MessageRow[],
  left: ChatPosition | null,
): TimelineStart {
  const unreadCount = Math.min(view.store.getState().unreadAtOpen ?? 0, UNREAD_ANCHOR_MAX);
  const anchor =
    unreadCount > 0 && unreadAnchorSequence
      ? rows.find((row) => row.sequence === unreadAnchorSequence)
      : undefined;
  if (anchor?.sequence) {
    const place = { key: stableKey(anchor), top: UNREAD_GAP };
    return { place, unreadAnchorKey: anchor.key, unreadCount, readTo: BigInt(anchor.sequence) - 1n };
  }
  const isThere = left !== null && rows.some((row) => stableKey(row) === left.key);
  return {
    place: isThere ? { key: left.key, top: left.top } : null,
    unreadAnchorKey: null,
    unreadCount,
    readTo: lastRead(view, rows, unreadCount),
  };
}

/** As many messages of others as are unread stand at the chat's end. */
function lastRead(view: ChatView, rows: MessageRow[], unreadCount: number): bigint {
  const isNoticesChat = view.store.getState().detail?.type === 'system';
  const others = rows.filter((row) => row.sequence && !row.isOwn && (isNoticesChat || !row.systemNoticeType));
  const firstUnread = unreadCount > 0 ? (others[unreadCount - 1] ?? others.at(-1)) : undefined;
  return firstUnread?.sequence ? BigInt(firstUnread.sequence) - 1n : newestKnown(view.chatId, rows);
}

/** The rows may end before the chat's newest message. */
function newestKnown(chatId: string, rows: MessageRow[]): bigint {
  const listed = useConversationListStore
    .getState()
    .conversations.find((conversation) => conversation.conversationId === chatId);
  const [a, b] = [BigInt(newestSequence(rows) ?? 0), BigInt(listed?.lastMessageSequence ?? 0)];
  return a > b ? a : b;
}
