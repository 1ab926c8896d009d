/** All events that the server sends over the real-time channel. */
import type { CallRecord, IncomingCallEvent } from './types/calls';
import type { MessageEnvelope } from './types/messages';
import type { ScheduledMessageRecord } from './types/scheduled';

export interface NewMessageEvent {
  conversationId: string;
  message: MessageEnvelope;
}

export interface EditedMessageEvent {
  conversationId: string;
  messageId: string;
  ciphertext: string;
  editedAt: string;
}

export interface DeletedMessageEvent {
  conversationId: string;
  messageId: string;
  deletedAt: string;
}

export interface MessageAckEvent {
  conversationId: string;
  userId: string;
  sequence: string;
  /** "READ"; other values are reserved for later. */
  state: string;
  readAt?: string;
}

export interface ReactionChangedEvent {
  conversationId: string;
  messageId: string;
  userId: string;
  /** Empty or absent if the reaction was removed. */
  emoji?: string | null;
  /** Ids that start with "poll:" are votes. */
  attachmentId?: string;
}

export interface DiscussionChangedEvent {
  conversationId: string;
  messageId: string;
  discussionConversationId: string | null;
  commentCount: number;
}

export interface FeedChangedEvent {
  messageId: string;
  /** Null if the message was removed from the feed. */
  feedAt: string | null;
}

export interface UnreadCountChangedEvent {
  conversationId: string;
  unreadCount: number;
  /** The revision of this change. A device that has reached it has this count or a newer one. */
  inboxRevision?: string;
}

export interface ConversationReadUpdatedEvent {
  conversationId: string;
  sequence?: string;
  /** Used if `sequence` is absent. */
  lastReadSeq?: string;
}

export interface ScheduledMessageEvent {
  scheduled: ScheduledMessageRecord;
}

export interface ScheduledMessageRemovedEvent {
  conversationId: string;
  scheduledMessageId: string;
}

export interface ScheduledMessageSentEvent extends ScheduledMessageRemovedEvent {
  messageId: string;
}

export interface PinChangedEvent {
  conversationId: string;
  /** The complete list. */
  pinnedMessages: { messageId: string; pinnedAt: string; pinnedBy: string | null }[];
}

export interface JoinRequestEvent {
  conversationId: string;
  pendingCount: number;
}

export interface CallEvent {
  callId: string;
}

export interface PresenceOfflineEvent {
  userId: string;
  lastSeenAt: string | null;
  lastSeenApprox?: string | null;
}

export interface TypingEvent {
  conversationId: string;
  userId: string;
  isTyping: boolean;
}

export interface BotDraftEvent {
  conversationId: string;
  senderId: string;
  draftId: string;
  threadId?: string | null;
  /** The complete text so far; empty when the draft has ended. */
  text?: string | null;
}

interface ChatEvent {
  conversationId: string;
}

/** Payloads by event name. */
export interface ServerEvents {
  'presence.snapshot': { onlineUserIds: string[] };
  'presence.online': { userId: string };
  'presence.offline': PresenceOfflineEvent;
  'typing.update': TypingEvent;

  'message.new': NewMessageEvent;
  'message.edited': EditedMessageEvent;
  'message.deleted': DeletedMessageEvent;
  'message.reaction_changed': ReactionChangedEvent;
  'message.discussion_changed': DiscussionChangedEvent;
  'message.feed_changed': FeedChangedEvent;
  'message.ack': MessageAckEvent;
  'message.draft': BotDraftEvent;

  'scheduled_message.created': ScheduledMessageEvent;
  'scheduled_message.updated': ScheduledMessageEvent;
  'scheduled_message.failed': ScheduledMessageEvent;
  'scheduled_message.canceled': ScheduledMessageRemovedEvent;
  'scheduled_message.sent': ScheduledMessageSentEvent;

  'inbox.changed': object;
  unread_count_changed: UnreadCountChangedEvent;
  conversation_read_updated: ConversationReadUpdatedEvent;

  'conversation.e2e_key_needed': ChatEvent;
  'conversation.e2e_updated': ChatEvent;
  'account.key_needed': object;

  'conversation.join_request': JoinRequestEvent;
  'conversation.topics_changed': ChatEvent;
  'conversation.cleared': ChatEvent;
  'conversation.pin_changed': PinChangedEvent;
  'attachment.transcribed': { attachmentId: string };
  /** A person was added, removed, renamed, blocked or unblocked, perhaps on another device. */
  'contacts.changed': object;
  /** The user's own profile, changed on another device. */
  'profile.changed': object;
  /** The name or avatar of someone the user has a chat with. */
  'person.changed': { userId: string };
  'space.added': object;
  /** The space's name or image, or the user's own settings for it. */
  'space.changed': { spaceId: string };
  'spaces.visibility_changed': { deviceIds: string[] };

  'call.incoming': IncomingCallEvent;
  'call.ringing': CallEvent;
  'call.accepted': CallEvent;
  'call.declined': CallEvent;
  'call.ended': CallEvent & { reason?: string };
  'call.sdp': CallEvent & { type: 'offer' | 'answer'; sdp: string };
  'call.ice': CallEvent & { candidate: unknown };
  'call.status_changed': CallEvent & { status: string; iceRestart?: boolean };
  'call.media_update': CallEvent & { audioEnabled: boolean; videoEnabled: boolean };
  'call.outgoing_started': { call: CallRecord };

  /** The server supports background connections. */
  'connection.background': object;
}
