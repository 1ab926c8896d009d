import { asObject } from '../contents/values';
import { isReaction } from '../letters';
import type {
  MemberReadCursor,
  MessageChangesPage,
  MessageEnvelope,
  MessagePage,
  MessageReaction,
  SystemNoticePayload,
} from '../types/messages';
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
  type Read,
  type ReadRecord,
  recordReader,
} from './reader';

export const readNotice: ReadRecord<SystemNoticePayload> = recordReader(
  { type: orNull(isFilled) },
  {
    message: ifToldOrNull(isText),
    actorUserId: ifToldOrNull(isText),
    autoDeleteSeconds: ifToldOrNull(isInteger),
    callId: ifTold(isText),
    callerUserId: ifTold(isText),
    callOutcome: ifTold(isText),
    callMedia: ifTold(isText),
    callDurationSeconds: ifToldOrNull(isInteger),
    requestId: ifTold(isText),
    inviterUsername: ifToldOrNull(isText),
    botUsername: ifToldOrNull(isText),
    authorDisplayName: ifToldOrNull(isText),
    authorAvatarUrl: ifToldOrNull(isText),
  },
);

export const readEmoji: Read<string | null> = (emoji) =>
  isFilled(emoji) && isReaction(emoji) ? emoji : null;

export const readReaction: ReadRecord<MessageReaction> = recordReader(
  { userId: orNull(isFilled), emoji: readEmoji },
  { attachmentId: ifToldOrNull(isText) },
);

/** Pushes omit fields that have their usual value. */
export const readEnvelope: ReadRecord<MessageEnvelope> = recordReader(
  {
    id: orNull(isFilled),
    conversationId: orNull(isFilled),
    sequence: orNull(isSequence),
    clientMessageId: orNull(isFilled),
    createdAt: orNull(isTime),
  },
  {
    prevSequence: ifToldOrNull(isSequence),
    senderId: orNull(isText),
    senderDeviceId: orNull(isText),
    contentKind: or('STANDARD', isText<MessageEnvelope['contentKind']>),
    cryptoFormat: or('STUB_V1', isText<MessageEnvelope['cryptoFormat']>),
    keyVersion: orNull(isInteger),
    messageHeader: asObject,
    ciphertext: orNull(isText),
    attachmentCipherRefs: (refs) => refs ?? null,
    systemNoticePayload: readNotice,
    deliveryState: or('SENT', isText),
    replyToMessageId: orNull(isText),
    forwardedFromSenderId: orNull(isText),
    threadId: ifToldOrNull(isText),
    viaBotUserId: ifToldOrNull(isText),
    viaBotKind: ifToldOrNull(isText),
    groupStateVersionSnapshot: orNull(isInteger),
    editedAt: orNull(isTime),
    deletedAt: orNull(isTime),
    expiresAt: ifToldOrNull(isTime),
    discussionConversationId: orNull(isText),
    discussionCommentCount: orNull(isInteger),
    discussionUnreadCount: orNull(isInteger),
    reactions: listOr(undefined, readReaction),
    viewCount: ifTold(isInteger),
    feedAt: ifToldOrNull(isTime),
    feedToContacts: ifTold(isFlag),
    feedSpaceIds: listOr(undefined, orNull(isFilled)),
  },
);

export const readMessagePage: ReadRecord<MessagePage> = recordReader(
  { messages: listOr(null, readEnvelope) },
  { hasMore: ifTold(isFlag), nextCursor: orNull(isSequence) },
);

export const readChangesPage: ReadRecord<MessageChangesPage> = recordReader(
  { messages: listOr(null, readEnvelope), revision: orNull(isText) },
  { hasMore: or(false, isFlag), reset: or(false, isFlag) },
);

export const readMemberCursor: ReadRecord<MemberReadCursor> = recordReader(
  { userId: orNull(isFilled) },
  { lastReadSeq: orNull(isSequence), readAt: or('', isTime) },
);
