import { serviceAccountKeyRequest } from '@/crypto/account-key';
import { onE2eUpdated, serviceKeyRequest } from '@/crypto/chat-keys';
import type { CallRecord, IncomingCallEvent } from '@/features/calls/call-service';
import type { MessageEnvelope } from '@/messaging/types';
import { getAppState } from '@/platform/app-state';
import { type BotDraftNotice, useBotDraftStore } from '@/store/bot-draft-store';
import { usePresenceStore } from '@/store/presence-store';
import { useTypingStore } from '@/store/typing-store';
import { createDevLogger } from './dev-logger';
import { cancelIncomingCall, isScreenOn, presentIncomingCall } from './native-push';

const log = createDevLogger('presence');

/** How long a call rings when the server does not tell. */
const DEFAULT_RING_MS = 45_000;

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
  /** "READ"; other values are for later. */
  state: string;
  readAt?: string;
}

export interface ReactionChangedEvent {
  conversationId: string;
  messageId: string;
  userId: string;
  /** Empty or absent when the reaction was taken back. */
  emoji?: string | null;
  /** Ids that begin with "poll:" are votes. */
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
  /** Empty when the message left the feed. */
  feedAt: string | null;
}

export interface UnreadCountChangedEvent {
  conversationId: string;
  unreadCount: number;
}

export interface ConversationReadUpdatedEvent {
  conversationId: string;
  sequence?: string;
  /** In place of `sequence` when that is absent. */
  lastReadSeq?: string;
}

export interface ScheduledMessageEvent {
  /** The server's scheduled message, as its owner knows it. */
  scheduled: unknown;
}

export interface ScheduledMessageGoneEvent {
  conversationId: string;
  scheduledMessageId: string;
}

export interface ScheduledMessageSentEvent extends ScheduledMessageGoneEvent {
  messageId: string;
}

export interface PinChangedEvent {
  conversationId: string;
  /** The whole list. */
  pinnedMessages: { messageId: string; pinnedAt: string; pinnedBy: string | null }[];
}

export interface JoinRequestEvent {
  conversationId: string;
  pendingCount: number;
}

export interface CallEvent {
  callId: string;
}

export interface MessageEventHandlers {
  onNew?(event: NewMessageEvent): void;
  onEdited?(event: EditedMessageEvent): void;
  onDeleted?(event: DeletedMessageEvent): void;
  onAck?(event: MessageAckEvent): void;
  onReactionChanged?(event: ReactionChangedEvent): void;
  onDiscussionChanged?(event: DiscussionChangedEvent): void;
  onUnreadCountChanged?(event: UnreadCountChangedEvent): void;
  onConversationReadUpdated?(event: ConversationReadUpdatedEvent): void;
  /** After every successful connection, the first one included. */
  onReconnect?(): void;
}

export interface FeedEventHandlers {
  onNew?(event: NewMessageEvent): void;
  onEdited?(event: EditedMessageEvent): void;
  onDeleted?(event: DeletedMessageEvent): void;
  onReactionChanged?(event: ReactionChangedEvent): void;
  onDiscussionChanged?(event: DiscussionChangedEvent): void;
  onFeedChanged?(event: FeedChangedEvent): void;
}

export interface ScheduledMessageEventHandlers {
  onScheduledCreated?(event: ScheduledMessageEvent): void;
  onScheduledUpdated?(event: ScheduledMessageEvent): void;
  onScheduledFailed?(event: ScheduledMessageEvent): void;
  onScheduledCanceled?(event: ScheduledMessageGoneEvent): void;
  onScheduledSent?(event: ScheduledMessageSentEvent): void;
  onReconnect?(): void;
}

export interface SpaceEventHandlers {
  onSpaceAdded?(): void;
}

export interface CallEventHandlers {
  onIncoming?(event: IncomingCallEvent): void;
  onRinging?(event: CallEvent): void;
  onAccepted?(event: CallEvent): void;
  onDeclined?(event: CallEvent): void;
  onEnded?(event: CallEvent & { reason?: string }): void;
  onSdp?(event: CallEvent & { type: 'offer' | 'answer'; sdp: string }): void;
  onIce?(event: CallEvent & { candidate: unknown }): void;
  onStatusChanged?(event: CallEvent & { status: string; iceRestart?: boolean }): void;
  onMediaUpdate?(event: CallEvent & { audioEnabled: boolean; videoEnabled: boolean }): void;
  onOutgoingStarted?(event: { call: CallRecord }): void;
}

// One owner a kind: whoever registers takes the place of the former owner.
let messageHandlers: MessageEventHandlers = {};
let feedHandlers: FeedEventHandlers = {};
let scheduledMessageHandlers: ScheduledMessageEventHandlers = {};
let spaceHandlers: SpaceEventHandlers = {};
let callHandlers: CallEventHandlers = {};

export function setMessageEventHandlers(handlers: MessageEventHandlers) {
  messageHandlers = handlers;
}

export function setFeedEventHandlers(handlers: FeedEventHandlers) {
  feedHandlers = handlers;
}

export function setScheduledMessageEventHandlers(handlers: ScheduledMessageEventHandlers) {
  scheduledMessageHandlers = handlers;
}

export function setSpaceEventHandlers(handlers: SpaceEventHandlers) {
  spaceHandlers = handlers;
}

export function setCallEventHandlers(handlers: CallEventHandlers) {
  callHandlers = handlers;
}

function createSubscribers<Event>() {
  const listeners = new Set<(event: Event) => void>();
  return {
    subscribe(listener: (event: Event) => void): () => void {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    tell(event: Event) {
      for (const listener of [...listeners]) listener(event);
    },
  };
}

const joinRequests = createSubscribers<JoinRequestEvent>();
const pins = createSubscribers<PinChangedEvent>();
const transcriptions = createSubscribers<{ attachmentId: string }>();
const topics = createSubscribers<{ conversationId: string }>();
const clearedConversations = createSubscribers<{ conversationId: string }>();
const spaceVisibility = createSubscribers<{ deviceIds: string[] }>();
const inboxChanges = createSubscribers<void>();

export const subscribeJoinRequestsChanged = joinRequests.subscribe;
/** Chats can lie above each other: each listens for its own pins. */
export const onPinChanged = pins.subscribe;
export const onAttachmentTranscribed = transcriptions.subscribe;
export const onTopicsChanged = topics.subscribe;
export const onConversationCleared = clearedConversations.subscribe;
export const onSpaceVisibilityChanged = spaceVisibility.subscribe;
/** Something in the account's inbox changed on the server: time for the delta sync. */
export const onInboxChanged = inboxChanges.subscribe;

/** What the routes need of the channel that installs them. */
export interface RoutedChannel {
  isInBackgroundMode(): boolean;
  /** The server supports background connections. */
  confirmBackground(): void;
}

export interface EventSource {
  // biome-ignore lint/suspicious/noExplicitAny: typed by the routes below
  on(event: string, listener: (payload: any) => void): unknown;
}

/** Calls whose ringing the phone's own call screen has taken over. */
const nativelyPresentedCalls = new Set<string>();

function receiveIncomingCall(event: IncomingCallEvent, channel: RoutedChannel) {
  if (!channel.isInBackgroundMode() && getAppState() === 'active' && isScreenOn()) {
    callHandlers.onIncoming?.(event);
    return;
  }
  const { call, caller } = event;
  const expiresAt = Date.parse(event.expiresAt);
  const shown = presentIncomingCall({
    callId: call.id,
    conversationId: call.conversationId,
    callerId: caller.id,
    callerName: caller.displayName || caller.username || 'Неизвестный',
    callerAvatarUrl: caller.avatarUrl ?? null,
    media: call.media === 'VIDEO' ? 'VIDEO' : 'AUDIO',
    expiresAt: Number.isNaN(expiresAt) ? Date.now() + DEFAULT_RING_MS : expiresAt,
  });
  if (shown) nativelyPresentedCalls.add(call.id);
}

function withdrawNativeCall(callId: string) {
  if (nativelyPresentedCalls.delete(callId)) cancelIncomingCall(callId);
}

function receiveNewMessage(event: NewMessageEvent) {
  messageHandlers.onNew?.(event);
  feedHandlers.onNew?.(event);
  const { conversationId } = event;
  const { senderId } = event.message;
  if (!senderId) return;
  // The message is what the sender was writing.
  useBotDraftStore.getState().clearSender(conversationId, senderId);
  const typing = useTypingStore.getState();
  if (typing.typingByConversation[conversationId]?.includes(senderId)) {
    typing.setTyping(conversationId, senderId, false);
  }
}

function receiveDraft(notice: BotDraftNotice) {
  if (notice.conversationId && notice.senderId && notice.draftId) {
    useBotDraftStore.getState().setDraft(notice);
  }
}

/** Key work runs by itself; whatever fails is asked for again by the device that needs it. */
function inBackground(work: Promise<unknown>) {
  work.catch((error) => log('key work failed', { error: String(error) }));
}

export function installEventRoutes(socket: EventSource, channel: RoutedChannel) {
  const route = <Payload>(event: string, receive: (payload: Payload) => void) =>
    socket.on(event, (payload) => {
      if (event !== 'call.ice') log(event);
      try {
        receive(payload ?? {});
      } catch (error) {
        // An event that makes no sense must not cost the ones behind it.
        log(`${event} failed`, { error: String(error) });
      }
    });
  const presence = usePresenceStore.getState();

  route<{ onlineUserIds: string[] }>('presence.snapshot', (e) => presence.setSnapshot(e.onlineUserIds));
  route<{ userId: string }>('presence.online', (e) => presence.markOnline(e.userId));
  route<{ userId: string; lastSeenAt: string | null; lastSeenApprox?: string }>('presence.offline', (e) =>
    presence.markOffline(e.userId, e.lastSeenAt, e.lastSeenApprox),
  );
  route<{ conversationId: string; userId: string; isTyping: boolean }>('typing.update', (e) =>
    useTypingStore.getState().setTyping(e.conversationId, e.userId, e.isTyping),
  );

  route('message.new', receiveNewMessage);
  route<EditedMessageEvent>('message.edited', (e) => {
    messageHandlers.onEdited?.(e);
    feedHandlers.onEdited?.(e);
  });
  route<DeletedMessageEvent>('message.deleted', (e) => {
    messageHandlers.onDeleted?.(e);
    feedHandlers.onDeleted?.(e);
  });
  route<ReactionChangedEvent>('message.reaction_changed', (e) => {
    messageHandlers.onReactionChanged?.(e);
    feedHandlers.onReactionChanged?.(e);
  });
  route<DiscussionChangedEvent>('message.discussion_changed', (e) => {
    messageHandlers.onDiscussionChanged?.(e);
    feedHandlers.onDiscussionChanged?.(e);
  });
  route<FeedChangedEvent>('message.feed_changed', (e) => feedHandlers.onFeedChanged?.(e));
  route<MessageAckEvent>('message.ack', (e) => messageHandlers.onAck?.(e));
  route('message.draft', receiveDraft);

  route<ScheduledMessageEvent>('scheduled_message.created', (e) =>
    scheduledMessageHandlers.onScheduledCreated?.(e),
  );
  route<ScheduledMessageEvent>('scheduled_message.updated', (e) =>
    scheduledMessageHandlers.onScheduledUpdated?.(e),
  );
  route<ScheduledMessageEvent>('scheduled_message.failed', (e) =>
    scheduledMessageHandlers.onScheduledFailed?.(e),
  );
  route<ScheduledMessageGoneEvent>('scheduled_message.canceled', (e) =>
    scheduledMessageHandlers.onScheduledCanceled?.(e),
  );
  route<ScheduledMessageSentEvent>('scheduled_message.sent', (e) =>
    scheduledMessageHandlers.onScheduledSent?.(e),
  );

  route('inbox.changed', () => inboxChanges.tell());
  route<UnreadCountChangedEvent>('unread_count_changed', (e) => messageHandlers.onUnreadCountChanged?.(e));
  route<ConversationReadUpdatedEvent>('conversation_read_updated', (e) =>
    messageHandlers.onConversationReadUpdated?.(e),
  );

  route<{ conversationId: string }>('conversation.e2e_key_needed', (e) =>
    inBackground(serviceKeyRequest(e.conversationId)),
  );
  route('account.key_needed', () => inBackground(serviceAccountKeyRequest()));
  route<{ conversationId: string }>('conversation.e2e_updated', (e) =>
    inBackground(onE2eUpdated(e.conversationId)),
  );

  route('conversation.join_request', joinRequests.tell);
  route('attachment.transcribed', transcriptions.tell);
  route('conversation.topics_changed', topics.tell);
  route('conversation.cleared', clearedConversations.tell);
  route('conversation.pin_changed', pins.tell);
  route('space.added', () => spaceHandlers.onSpaceAdded?.());
  route<{ deviceIds?: unknown }>('spaces.visibility_changed', ({ deviceIds }) =>
    spaceVisibility.tell({ deviceIds: Array.isArray(deviceIds) ? deviceIds : [] }),
  );

  route<IncomingCallEvent>('call.incoming', (e) => receiveIncomingCall(e, channel));
  route<CallEvent>('call.ringing', (e) => callHandlers.onRinging?.(e));
  route<CallEvent>('call.accepted', (e) => {
    // In front, the answer may have come from the native screen itself.
    if (channel.isInBackgroundMode()) withdrawNativeCall(e.callId);
    callHandlers.onAccepted?.(e);
  });
  route<CallEvent>('call.declined', (e) => {
    withdrawNativeCall(e.callId);
    callHandlers.onDeclined?.(e);
  });
  route<CallEvent & { reason?: string }>('call.ended', (e) => {
    withdrawNativeCall(e.callId);
    callHandlers.onEnded?.(e);
  });
  route<CallEvent & { type: 'offer' | 'answer'; sdp: string }>('call.sdp', (e) => callHandlers.onSdp?.(e));
  route<CallEvent & { candidate: unknown }>('call.ice', (e) => callHandlers.onIce?.(e));
  route<CallEvent & { status: string; iceRestart?: boolean }>('call.status_changed', (e) =>
    callHandlers.onStatusChanged?.(e),
  );
  route<CallEvent & { audioEnabled: boolean; videoEnabled: boolean }>('call.media_update', (e) =>
    callHandlers.onMediaUpdate?.(e),
  );
  route<{ call: CallRecord }>('call.outgoing_started', (e) => callHandlers.onOutgoingStarted?.(e));

  route('connection.background', channel.confirmBackground);
}

/** After every successful connection: the owners fetch what they missed. */
export function tellReconnected() {
  inboxChanges.tell();
  messageHandlers.onReconnect?.();
  scheduledMessageHandlers.onReconnect?.();
}
