import type { StateCreator } from 'zustand';
import type {
  ConversationReadUpdatedEvent,
  DeletedMessageEvent,
  DiscussionChangedEvent,
  EditedMessageEvent,
  MessageAckEvent,
  NewMessageEvent,
  ReactionChangedEvent,
  UnreadCountChangedEvent,
} from '@/model/server-events';
import type { MessageAttachment, OutgoingAttachment } from '@/model/types/contents';
import type { MessageEnvelope, ReadCursor } from '@/model/types/messages';
import type {
  ConversationContext,
  ConversationTimeline,
  MessageRow,
  SendOptions,
} from '@/model/types/timeline';

/** The own account read a chat on another device; a new `tick` tells two notices of one place apart. */
export interface ReadElsewhereNotice {
  conversationId: string;
  sequence: string;
  tick: number;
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

/** What one local read shows of a chat. */
export interface TimelinePaint {
  /** Newest first. */
  rows: MessageRow[];
  hasMoreOlder: boolean;
  hasMoreNewer: boolean;
  unreadAnchorSequence: string | null;
  unreadAnchorPending: boolean;
}

export interface OpenOptions {
  unreadCount?: number;
  /** Paints from the device and asks the server nothing. */
  localOnly?: boolean;
}

/** A preload knows only the chat's id. */
export type OpenContext = Pick<ConversationContext, 'conversationId'> & Partial<ConversationContext>;

export interface HistorySearchMatch {
  messageId: string;
  sequence: string;
  createdAt: string;
  senderId: string | null;
  isOwn: boolean;
  matchedIn: 'text' | 'attachment';
  snippet: string;
  /** Index in the lower-cased snippet. */
  matchStart: number;
  matchLength: number;
}

export interface SearchCancelToken {
  cancelled: boolean;
}

/** The whole list of matches so far, and whether more may follow. */
export type SearchReport = (matches: HistorySearchMatch[], moreToCome: boolean) => void;

export type ChangeResult = { ok: true } | { ok: false; error: string };

export type IngestOutcome = 'skipped' | 'missing' | 'needs-tail' | 'ok';

export interface MessageStoreState {
  byConversation: Record<string, ConversationTimeline>;
  /** Chat to member to how far he has read. */
  readCursorsByConversation: Record<string, Record<string, ReadCursor>>;
  readElsewhere: ReadElsewhereNotice | null;
  /** The chat whose screen is in front. */
  activeConversationId: string | null;
  activeConversationMeta: ConversationContext | null;
  activeConversationAtBottom: boolean;
}

export interface TimelineActions {
  setActiveConversation(conversationId: string | null, context?: ConversationContext | null): void;
  setActiveConversationAtBottom(atBottom: boolean): void;
  /** Forgets all messages in memory; the device keeps its own. */
  clearAll(): void;
}

export interface ReadActions {
  loadReadCursors(conversationId: string): Promise<void>;
  applyPeerReadCursors(updates: PeerReadCursor[]): void;
}

export interface OpenActions {
  preloadConversation(conversationId: string, unreadCount: number): Promise<void>;
  openConversation(context: OpenContext, options?: OpenOptions): Promise<void>;
}

export interface HistoryActions {
  loadOlderHistory(context: ConversationContext, options?: { limit?: number }): Promise<void>;
  prefetchOlderHistory(context: ConversationContext, options: { rowsAhead: number }): Promise<void>;
  searchConversationHistory(
    context: ConversationContext,
    query: string,
    report: SearchReport,
    cancelToken: SearchCancelToken,
  ): Promise<void>;
  /** The target's index in the new rows, or null when it cannot be shown. */
  jumpToMessage(
    context: ConversationContext,
    messageId: string,
    beforeRender?: (() => void) | null,
  ): Promise<number | null>;
  loadNewerHistory(context: ConversationContext): Promise<void>;
  resyncActiveConversation(context: ConversationContext): Promise<void>;
  returnToLiveTail(context: ConversationContext): Promise<void>;
}

export interface ArrivalActions {
  /** True when the stored history continues without a gap through the given messages. */
  ingestPushedMessages(conversationId: string, envelopes: MessageEnvelope[]): Promise<boolean>;
}

export interface PreviewActions {
  refreshConversationPreview(context: ConversationContext): Promise<void>;
}

export interface MessageSendOptions extends SendOptions {
  /** Chosen by the caller who must find the message again after a restart. */
  clientMessageId?: string;
}

export interface SendActions {
  /** The id of the pending record, or null in a decoy chat. */
  sendMessage(
    context: ConversationContext,
    text: string,
    replyToMessageId?: string | null,
    forwardedFromSenderId?: string | null,
    attachments?: OutgoingAttachment[],
    options?: MessageSendOptions,
  ): Promise<string | null>;
  retrySend(context: ConversationContext, localPendingId: string): Promise<void>;
  flushPendingOutgoing(): Promise<void>;
  discardPendingMessage(conversationId: string, localPendingId: string): Promise<void>;
}

export interface EditActions {
  editMessage(
    context: ConversationContext,
    messageId: string,
    text: string,
    attachments: MessageAttachment[],
  ): Promise<ChangeResult>;
  /** Deletes for everyone. */
  deleteMessageAction(conversationId: string, messageId: string): Promise<ChangeResult>;
  /** Own messages go for everyone, the others only from this device. */
  deleteMessagesAction(
    conversationId: string,
    messages: { messageId: string; isOwn: boolean }[],
  ): Promise<ChangeResult>;
  /** Rejects with the server's error when the server refuses. */
  setReaction(
    conversationId: string,
    messageId: string,
    emoji: string,
    attachmentId?: string | null,
  ): Promise<void>;
  clearReaction(conversationId: string, messageId: string, attachmentId?: string | null): Promise<void>;
}

export interface DiscussionActions {
  /** The id of the comments chat. */
  openMessageDiscussion(conversationId: string, messageId: string): Promise<string>;
  disableMessageDiscussion(conversationId: string, messageId: string): Promise<void>;
  markDiscussionRead(conversationId: string, messageId: string): Promise<void>;
}

export interface LiveActions {
  handleIncomingNew(event: NewMessageEvent): Promise<void>;
  handleIncomingEdited(event: EditedMessageEvent): Promise<void>;
  handleIncomingDeleted(event: DeletedMessageEvent): Promise<void>;
  handleIncomingAck(event: MessageAckEvent): void;
  handleReactionChanged(event: ReactionChangedEvent): Promise<void>;
  handleUnreadCountChanged(event: UnreadCountChangedEvent): Promise<void>;
  handleConversationReadUpdated(event: ConversationReadUpdatedEvent): void;
}

/** What the slices ask of each other; screens have no use for it. */
export interface InternalActions {
  updateTimeline(
    conversationId: string,
    change: (timeline: ConversationTimeline) => Partial<ConversationTimeline> | null,
    options?: { create?: boolean },
  ): void;
  /** `change` returns the row itself where nothing changes. */
  updateRows(conversationId: string, change: (row: MessageRow) => MessageRow): void;
  updateRow(conversationId: string, key: string, change: Partial<MessageRow>): void;
  removeRows(conversationId: string, keys: string[]): void;
  /** Brings the end of a chat that shows its newest messages up to date with the device. */
  showStoredTail(conversationId: string, beforeShown?: (rows: MessageRow[]) => void): Promise<void>;
  /** Fetches what lies between two stored pieces of history, from the newer one down. */
  fillHistoryGap(context: ConversationContext, fromSequence: string, downToSequence: string): Promise<void>;
  /** Takes over what the server says of messages that are stored here; others are left out. */
  applyMessageChanges(conversationId: string, envelopes: MessageEnvelope[]): Promise<void>;
  syncMessageChanges(conversationId: string): Promise<void>;
  redecodeAwaitingKey(conversationId: string): Promise<void>;
  showLocalNewMessages(conversationId: string, away?: boolean): Promise<void>;
  ingestInboxMessages(
    conversationId: string,
    envelopes: MessageEnvelope[],
    unreadCount: number,
  ): Promise<IngestOutcome>;
  /** Sends what waits in a chat's outbox, in the order it was written. */
  sendPending(conversationId: string): Promise<void>;
  resetPreviewToLatestLocal(conversationId: string): Promise<void>;
  hideCallNotices(callId?: string): Promise<void>;
  applyDiscussionChanged(event: DiscussionChangedEvent): Promise<void>;
  bumpParentDiscussionCommentCount(conversationId: string, added: number): Promise<void>;
  refreshPreviewAfterDeletion(conversationId: string, messageId: string): Promise<void>;
}

export type MessageStore = MessageStoreState &
  TimelineActions &
  ReadActions &
  OpenActions &
  HistoryActions &
  ArrivalActions &
  PreviewActions &
  SendActions &
  EditActions &
  DiscussionActions &
  LiveActions &
  InternalActions;

export type GetStore = () => MessageStore;

/** One part of the store's verbs. */
export type Slice<Actions> = StateCreator<MessageStore, [], [], Actions>;
