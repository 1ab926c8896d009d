import { asObject } from '../contents/values';
import type { ScheduledMessageEvent, ServerEvents } from '../server-events';
import { readCall, readIncomingCall } from './calls';
import { readPin } from './chats';
import { readEmoji, readEnvelope } from './messages';
import {
  ifTold,
  ifToldOrNull,
  isFilled,
  isFlag,
  isInteger,
  isSequence,
  isText,
  isTime,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';
import { readScheduledMessage } from './scheduled';

const text = orNull(isFilled);

const CHAT = { conversationId: text };
const MESSAGE = { ...CHAT, messageId: text };
const CALL = { callId: text };
const readChatEvent: ReadRecord<{ conversationId: string }> = recordReader(CHAT, {});
const readCallEvent: ReadRecord<{ callId: string }> = recordReader(CALL, {});
const readScheduled: ReadRecord<ScheduledMessageEvent> = recordReader(
  { scheduled: readScheduledMessage },
  {},
);

const EVENTS: { [Name in keyof ServerEvents]: ReadRecord<ServerEvents[Name]> } = {
  'presence.snapshot': recordReader({ onlineUserIds: listOr(null, text) }, {}),
  'presence.online': recordReader({ userId: text }, {}),
  'presence.offline': recordReader(
    { userId: text },
    { lastSeenAt: orNull(isTime), lastSeenApprox: ifToldOrNull(isText) },
  ),
  'typing.update': recordReader({ ...CHAT, userId: text }, { isTyping: or(false, isFlag) }),

  'message.new': recordReader({ ...CHAT, message: readEnvelope }, {}),
  'message.edited': recordReader({ ...MESSAGE, ciphertext: orNull(isText), editedAt: orNull(isTime) }, {}),
  'message.deleted': recordReader({ ...MESSAGE, deletedAt: orNull(isTime) }, {}),
  'message.reaction_changed': recordReader(
    // A missing emoji removes the reaction. One of the wrong type must not do the same.
    { ...MESSAGE, userId: text, emoji: (emoji) => ((emoji ?? '') === '' ? '' : readEmoji(emoji)) },
    { attachmentId: ifTold(isText) },
  ),
  'message.discussion_changed': recordReader(
    { ...MESSAGE, commentCount: orNull(isInteger) },
    { discussionConversationId: orNull(isText) },
  ),
  'message.feed_changed': recordReader({ messageId: text }, { feedAt: orNull(isTime) }),
  'message.ack': recordReader(
    { ...CHAT, userId: text, sequence: orNull(isSequence), state: text },
    { readAt: ifTold(isTime) },
  ),
  'message.draft': recordReader(
    { ...CHAT, senderId: text, draftId: text },
    { threadId: ifToldOrNull(isText), text: ifToldOrNull(isText) },
  ),

  'scheduled_message.created': readScheduled,
  'scheduled_message.updated': readScheduled,
  'scheduled_message.failed': readScheduled,
  'scheduled_message.canceled': recordReader({ ...CHAT, scheduledMessageId: text }, {}),
  'scheduled_message.sent': recordReader({ ...MESSAGE, scheduledMessageId: text }, {}),

  'inbox.changed': asObject,
  unread_count_changed: recordReader({ ...CHAT, unreadCount: orNull(isInteger) }, {}),
  conversation_read_updated: recordReader(CHAT, {
    sequence: ifTold(isSequence),
    lastReadSeq: ifTold(isSequence),
  }),

  'conversation.e2e_key_needed': readChatEvent,
  'conversation.e2e_updated': readChatEvent,
  'account.key_needed': asObject,

  'conversation.join_request': recordReader(CHAT, {
    pendingCount: or(0, isInteger),
  }),
  'conversation.topics_changed': readChatEvent,
  'conversation.cleared': readChatEvent,
  'conversation.pin_changed': recordReader({ ...CHAT, pinnedMessages: listOr(null, readPin) }, {}),
  'attachment.transcribed': recordReader({ attachmentId: text }, {}),
  'contacts.changed': asObject,
  'profile.changed': asObject,
  'person.changed': recordReader({ userId: text }, {}),
  'space.added': asObject,
  'space.changed': recordReader({ spaceId: text }, {}),
  'spaces.visibility_changed': recordReader({}, { deviceIds: listOr([], text) }),

  'call.incoming': readIncomingCall,
  'call.ringing': readCallEvent,
  'call.accepted': readCallEvent,
  'call.declined': readCallEvent,
  'call.ended': recordReader(CALL, { reason: ifTold(isText) }),
  'call.sdp': recordReader({ ...CALL, type: orNull(isText<'offer' | 'answer'>), sdp: text }, {}),
  'call.ice': recordReader(CALL, { candidate: (candidate) => candidate }),
  'call.status_changed': recordReader({ ...CALL, status: text }, { iceRestart: ifTold(isFlag) }),
  'call.media_update': recordReader(CALL, {
    audioEnabled: or(false, isFlag),
    videoEnabled: or(false, isFlag),
  }),
  'call.outgoing_started': recordReader({ call: readCall }, {}),

  'connection.background': asObject,
};

/** Returns null for events that this version does not know, and for events without their required fields. */
export function readServerEvent<Name extends keyof ServerEvents>(
  name: Name,
  payload: unknown,
): ServerEvents[Name] | null {
  return Object.hasOwn(EVENTS, name) ? (EVENTS[name](payload) as ServerEvents[Name] | null) : null;
}
