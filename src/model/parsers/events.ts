import { asObject } from '../contents/values';
import type { ScheduledMessageEvent, ServerEvents } from '../server-events';
import { parseCall, parseIncomingCall } from './calls';
import { parsePin } from './chats';
import { parseEmoji, parseEnvelope } from './messages';
import {
  isFilled,
  isFlag,
  isInteger,
  isSequence,
  isText,
  isTime,
  listOr,
  optional,
  optionalOrNull,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';
import { parseScheduledMessage } from './scheduled';

const text = orNull(isFilled);

const CHAT = { conversationId: text };
const MESSAGE = { ...CHAT, messageId: text };
const CALL = { callId: text };
const parseChatEvent: RecordParser<{ conversationId: string }> = recordParser(CHAT, {});
const parseCallEvent: RecordParser<{ callId: string }> = recordParser(CALL, {});
const parseScheduledEvent: RecordParser<ScheduledMessageEvent> = recordParser(
  { scheduled: parseScheduledMessage },
  {},
);

const EVENTS: { [Name in keyof ServerEvents]: RecordParser<ServerEvents[Name]> } = {
  'presence.snapshot': recordParser({ onlineUserIds: listOr(null, text) }, {}),
  'presence.online': recordParser({ userId: text }, {}),
  'presence.offline': recordParser(
    { userId: text },
    { lastSeenAt: orNull(isTime), lastSeenApprox: optionalOrNull(isText) },
  ),
  'typing.update': recordParser({ ...CHAT, userId: text }, { isTyping: or(false, isFlag) }),

  'message.new': recordParser({ ...CHAT, message: parseEnvelope }, {}),
  'message.edited': recordParser({ ...MESSAGE, ciphertext: orNull(isText), editedAt: orNull(isTime) }, {}),
  'message.deleted': recordParser({ ...MESSAGE, deletedAt: orNull(isTime) }, {}),
  'message.reaction_changed': recordParser(
    // A missing emoji removes the reaction. One of the wrong type must not do the same.
    { ...MESSAGE, userId: text, emoji: (emoji) => ((emoji ?? '') === '' ? '' : parseEmoji(emoji)) },
    { attachmentId: optional(isText) },
  ),
  'message.discussion_changed': recordParser(
    { ...MESSAGE, commentCount: orNull(isInteger) },
    { discussionConversationId: orNull(isText) },
  ),
  'message.feed_changed': recordParser({ messageId: text }, { feedAt: orNull(isTime) }),
  'message.ack': recordParser(
    { ...CHAT, userId: text, sequence: orNull(isSequence), state: text },
    { readAt: optional(isTime) },
  ),
  'message.draft': recordParser(
    { ...CHAT, senderId: text, draftId: text },
    { threadId: optionalOrNull(isText), text: optionalOrNull(isText) },
  ),

  'scheduled_message.created': parseScheduledEvent,
  'scheduled_message.updated': parseScheduledEvent,
  'scheduled_message.failed': parseScheduledEvent,
  'scheduled_message.canceled': recordParser({ ...CHAT, scheduledMessageId: text }, {}),
  'scheduled_message.sent': recordParser({ ...MESSAGE, scheduledMessageId: text }, {}),

  'inbox.changed': asObject,
  unread_count_changed: recordParser(
    { ...CHAT, unreadCount: orNull(isInteger) },
    { inboxRevision: optional(isSequence) },
  ),
  conversation_read_updated: recordParser(CHAT, {
    sequence: optional(isSequence),
    lastReadSeq: optional(isSequence),
  }),

  'conversation.e2e_key_needed': parseChatEvent,
  'conversation.e2e_updated': parseChatEvent,
  'account.key_needed': asObject,

  'conversation.join_request': recordParser(CHAT, {
    pendingCount: or(0, isInteger),
  }),
  'conversation.topics_changed': parseChatEvent,
  'conversation.cleared': parseChatEvent,
  'conversation.pin_changed': recordParser({ ...CHAT, pinnedMessages: listOr(null, parsePin) }, {}),
  'attachment.transcribed': recordParser({ attachmentId: text }, {}),
  'contacts.changed': asObject,
  'profile.changed': asObject,
  'person.changed': recordParser({ userId: text }, {}),
  'space.added': asObject,
  'space.changed': recordParser({ spaceId: text }, {}),
  'spaces.visibility_changed': recordParser({}, { deviceIds: listOr([], text) }),

  'call.incoming': parseIncomingCall,
  'call.ringing': parseCallEvent,
  'call.accepted': parseCallEvent,
  'call.declined': parseCallEvent,
  'call.ended': recordParser(CALL, { reason: optional(isText) }),
  'call.sdp': recordParser({ ...CALL, type: orNull(isText<'offer' | 'answer'>), sdp: text }, {}),
  'call.ice': recordParser(CALL, { candidate: (candidate) => candidate }),
  'call.status_changed': recordParser({ ...CALL, status: text }, { iceRestart: optional(isFlag) }),
  'call.media_update': recordParser(CALL, {
    audioEnabled: or(false, isFlag),
    videoEnabled: or(false, isFlag),
  }),
  'call.outgoing_started': recordParser({ call: parseCall }, {}),

  'connection.background': asObject,
};

/** Returns null for events that this version does not know, and for events without their required fields. */
export function parseServerEvent<Name extends keyof ServerEvents>(
  name: Name,
  payload: unknown,
): ServerEvents[Name] | null {
  return Object.hasOwn(EVENTS, name) ? (EVENTS[name](payload) as ServerEvents[Name] | null) : null;
}
