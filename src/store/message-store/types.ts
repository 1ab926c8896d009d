import type { MessageMatch } from '@/model/message-match';
import type { ReadCursor } from '@/model/types/messages';
import type { ConversationContext, ConversationTimeline, MessageRow } from '@/model/types/timeline';

export interface MessageStoreState {
  byConversation: Record<string, ConversationTimeline>;
  /** By chat id and user id, how far each member has read. */
  readCursorsByConversation: Record<string, Record<string, ReadCursor>>;
  /** The chat on the active screen. */
  activeConversationId: string | null;
  activeConversationMeta: ConversationContext | null;
  activeConversationAtBottom: boolean;
}

export interface PeerReadCursor {
  conversationId: string;
  userId: string;
  sequence: string;
  readAt: string;
}

export type DecodeStatus = MessageRow['decodeStatus'];

export interface DecodeResult {
  renderText: string | null;
  decodeStatus: DecodeStatus;
}

/** What one local read provides for a chat. */
export interface TimelinePaint {
  /** Newest first. */
  rows: MessageRow[];
  hasMoreOlder: boolean;
  hasMoreNewer: boolean;
  unreadAnchorSequence: string | null;
  unreadAnchorPending: boolean;
  isAnchorEstimated?: boolean;
  unreadCount: number;
}

export interface HistorySearchMatch extends MessageMatch {
  messageId: string;
  sequence: string;
  createdAt: string;
  senderId: string | null;
  isOwn: boolean;
}

export type ChangeResult = { ok: true } | { ok: false; error: string };
