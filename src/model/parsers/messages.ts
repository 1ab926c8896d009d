import { asObject } from '../contents/values';
import { isSingleEmoji } from '../graphemes';
import type {
  MemberReadCursor,
  MessageChangesPage,
  MessageEnvelope,
  MessagePage,
  MessageReaction,
  SystemNoticePayload,
} from '../types/messages';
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
  type Parser,
  type RecordParser,
  recordParser,
} from './parser';

export const parseNotice: RecordParser<SystemNoticePayload> = recordParser(
  { type: orNull(isFilled) },
  {
    message: optionalOrNull(isText),
    actorUserId: optionalOrNull(isText),
    autoDeleteSeconds: optionalOrNull(isInteger),
    callId: optional(isText),
    callerUserId: optional(isText),
    callOutcome: optional(isText),
    callMedia: optional(isText),
    callDurationSeconds: optionalOrNull(isInteger),
    requestId: optional(isText),
    inviterUsername: optionalOrNull(isText),
    botUsername: optionalOrNull(isText),
    authorDisplayName: optionalOrNull(isText),
    authorAvatarUrl: optionalOrNull(isText),
  },
);

export const parseEmoji: Parser<string | null> = (emoji) =>
  isFilled(emoji) && isSingleEmoji(emoji) ? emoji : null;

export const parseReaction: RecordParser<MessageReaction> = recordParser(
  { userId: orNull(isFilled), emoji: parseEmoji },
  { attachmentId: optionalOrNull(isText) },
);

/** Pushes omit fields that have their usual value. */
export const parseEnvelope: RecordParser<MessageEnvelope> = recordParser(
  {
    id: orNull(isFilled),
    conversationId: orNull(isFilled),
    sequence: orNull(isSequence),
    clientMessageId: orNull(isFilled),
    createdAt: orNull(isTime),
  },
  {
    prevSequence: optionalOrNull(isSequence),
    senderId: orNull(isText),
    senderDeviceId: orNull(isText),
    contentKind: or('STANDARD', isText<MessageEnvelope['contentKind']>),
    cryptoFormat: or('STUB_V1', isText<MessageEnvelope['cryptoFormat']>),
    keyVersion: orNull(isInteger),
    messageHeader: asObject,
    ciphertext: orNull(isText),
    attachmentCipherRefs: (refs) => refs ?? null,
    systemNoticePayload: parseNotice,
    deliveryState: or('SENT', isText),
    replyToMessageId: orNull(isText),
    forwardedFromSenderId: orNull(isText),
    threadId: optionalOrNull(isText),
    viaBotUserId: optionalOrNull(isText),
    viaBotKind: optionalOrNull(isText),
    groupStateVersionSnapshot: orNull(isInteger),
    editedAt: orNull(isTime),
    deletedAt: orNull(isTime),
    expiresAt: optionalOrNull(isTime),
    discussionConversationId: orNull(isText),
    discussionCommentCount: orNull(isInteger),
    discussionUnreadCount: orNull(isInteger),
    reactions: listOr(undefined, parseReaction),
    viewCount: optional(isInteger),
    feedAt: optionalOrNull(isTime),
    feedToContacts: optional(isFlag),
    feedSpaceIds: listOr(undefined, orNull(isFilled)),
  },
);

export const parseMessagePage: RecordParser<MessagePage> = recordParser(
  { messages: listOr(null, parseEnvelope) },
  { hasMore: optional(isFlag), nextCursor: orNull(isSequence) },
);

export const parseChangesPage: RecordParser<MessageChangesPage> = recordParser(
  { messages: listOr(null, parseEnvelope), revision: orNull(isText) },
  { hasMore: or(false, isFlag), reset: or(false, isFlag) },
);

export const parseMemberCursor: RecordParser<MemberReadCursor> = recordParser(
  { userId: orNull(isFilled) },
  { lastReadSeq: orNull(isSequence), readAt: or('', isTime) },
);
