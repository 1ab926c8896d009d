/**
 * The larger records that the device stores, in column order. To add a field, add one line at the end of its
 * list: table, record type, statements and empty value are derived from it, and devices add the column when
 * they next open their database. Columns stay in those databases forever, so never rename or remove one.
 */
import type { AttachmentKind } from '@/model/contents/attachments';
import type { CallMedia, CallOutcome } from '@/model/types/calls';
import type { ConversationType, MemberRole } from '@/model/types/chats';
import type { ContentKind, CryptoFormat } from '@/model/types/messages';
import type { ReadinessReason } from '@/model/types/people';
import { createFieldTypes, getEmptyValues } from './field-types';

/** The last value written wins, null included. */
const latest = createFieldTypes('latest');
/** The first value written wins. */
const first = createFieldTypes('first');
/** Like `latest`, but null keeps the known value. */
const known = createFieldTypes('known');
/** Depends on both the new and the old row, by a rule next to the table's other statements. */
const merged = createFieldTypes('merged');
/** Not changed when the record is written again: it has its own statements. */
const separate = createFieldTypes('separate');

/** Like `latest`, taken from the field of the same name in the server's chat. */
const server = createFieldTypes('server');
/** Like `server`, and also updated by the inbox on every change. */
const inbox = createFieldTypes('inbox');
/** Like `inbox`, for the user's own settings of a chat, which all their devices share. */
const prefs = createFieldTypes('prefs');
/** Like `server`, for the other person in a direct chat: `participantEmail` is their `email`. */
const participant = createFieldTypes('participant');

export const CHAT_FIELDS = {
  conversationId: first.key(),
  type: server.required<ConversationType>(),
  title: server.text(),
  titleCiphertext: server.text(),
  metadataCryptoFormat: server.text<'KEY_V2' | 'STUB_V1'>(),
  metadataVersion: server.integer(),
  titleUpdatedAt: server.text(),
  /** The decrypted title and the metadata version it belongs to. */
  decryptedTitle: known.text(),
  decryptedTitleVersion: merged.integer(),
  /** Null stands for the global space. */
  spaceId: known.text(),
  unreadCount: server.count(),
  hasUnreadMention: separate.flag(),
  hasUnreadReaction: first.flag(),
  muted: prefs.flag(),
  pinned: prefs.flag(),
  participantId: participant.text(),
  participantDisplayName: participant.text(),
  participantUsername: participant.text(),
  participantEmail: participant.text(),
  participantAvatar: participant.text(),
  participantIsOnline: participant.nullableFlag(),
  participantLastSeenAt: participant.text(),
  avatarRef: server.text(),
  createdBy: first.required(),
  createdAt: first.required(),
  updatedAt: server.required(),
  groupStateVersion: inbox.integer(),
  memberCount: server.integer(),
  myRole: inbox.text<MemberRole>(),
  lastMessageAt: known.text(),
  lastMessageSequence: merged.text(),
  lastPreviewText: merged.text(),
  /** The decode status of the last message. */
  lastPreviewStatus: merged.text(),
  lastSyncAt: latest.text(),
  archived: prefs.flag(),
  /** In the hidden folder. */
  secret: first.flag(),
  lastMessageSenderId: merged.text(),
  /** "call" for a call notice. */
  lastPreviewKind: separate.text(),
  lastPreviewCallerId: separate.text(),
  lastPreviewCallOutcome: separate.text(),
  participantAvatarUrl: participant.text(),
  mutedUntil: prefs.text(),
  pinnedMessagesJson: separate.text(),
  descriptionText: separate.text(),
  /** 0 or 1; null until the server has reported it. */
  discussionsEnabled: separate.integer(),
  /** "tabs" or "list", empty if topics are off; null until the server has reported it. */
  topicsMode: known.text(),
  autoDeleteSeconds: inbox.integer(),
  /** As in `NotificationSchedule`. */
  dndDays: prefs.integer(),
  dndFromMinutes: prefs.integer(),
  dndToMinutes: prefs.integer(),
  dndTimezone: prefs.text(),
  participantIsBot: participant.flag(),
  isChannel: server.flag(),
  isSaved: server.flag(),
};

export const EMPTY_CHAT = getEmptyValues(CHAT_FIELDS);

/** A message as received: its body is still encrypted. */
export const MESSAGE_FIELDS = {
  messageId: first.key(),
  conversationId: first.required(),
  /** Decimal string; compare as an integer. */
  sequence: latest.required(),
  senderId: first.text(),
  senderDeviceId: first.text(),
  clientMessageId: first.required(),
  contentKind: first.required<ContentKind>(),
  cryptoFormat: { ...first.required<CryptoFormat>(), column: "TEXT NOT NULL DEFAULT 'STUB_V1'" },
  keyVersion: first.integer(),
  /** JSON */
  messageHeader: first.text(),
  /** Null once deleted or expired. */
  ciphertext: latest.text(),
  /** JSON */
  attachmentCipherRefs: first.text(),
  /** Compact JSON */
  systemNoticePayload: first.text(),
  deliveryState: latest.required(),
  replyToMessageId: first.text(),
  forwardedFromSenderId: first.text(),
  groupStateVersionSnapshot: first.integer(),
  createdAt: first.required(),
  editedAt: latest.text(),
  deletedAt: latest.text(),
  discussionConversationId: latest.text(),
  discussionCommentCount: latest.integer(),
  discussionUnreadCount: latest.integer(),
  threadId: first.text(),
  /** The sequence of the previous message in the chat. */
  prevSequence: known.text(),
  viaBotUserId: first.text(),
  viaBotKind: first.text(),
  /** 1 if hidden on this device. */
  hiddenLocally: separate.count(),
  expiresAt: latest.text(),
};

export const EMPTY_MESSAGE = getEmptyValues(MESSAGE_FIELDS);

/** A message that the server has not accepted yet. */
export const OUTGOING_FIELDS = {
  localPendingId: first.key(),
  conversationId: first.required(),
  clientMessageId: first.required(),
  /** Markup, possibly with a content tag. */
  draftText: first.required(),
  replyToMessageId: first.text(),
  sendStatus: latest.required<'pending' | 'failed' | 'sent'>(),
  retryCount: latest.count(),
  createdAt: first.required(),
  /** Shown to the user. */
  lastErrorMessage: latest.text(),
  threadId: first.text(),
  /** A JSON list; older versions stored a single id as plain text. */
  attachmentTransferId: first.text(),
  /** Older versions stored the only attachment in this column and the next five. */
  attachmentLocalUri: separate.text(),
  attachmentName: separate.text(),
  attachmentMime: separate.text(),
  attachmentKind: separate.text<AttachmentKind>(),
  attachmentWidth: separate.integer(),
  attachmentHeight: separate.integer(),
  /** A JSON list */
  attachmentsJson: first.text(),
  conversationType: first.text<ConversationType>(),
  groupStateVersion: first.integer(),
  peerUserId: first.text(),
  /** JSON with the other send options: audience, inline bot, forwarded author. */
  optionsJson: first.text(),
  /** The final text, once all uploads are done. */
  contentText: first.text(),
};

export const SPACE_FIELDS = {
  id: first.key(),
  nameCiphertext: latest.text(),
  descriptionCiphertext: latest.text(),
  nameCryptoFormat: latest.text(),
  avatarRef: latest.text(),
  isLegacy: latest.flag(),
  myRole: latest.word<MemberRole>('MEMBER'),
  memberCount: latest.count(),
  groupCount: latest.count(),
  createdAt: first.required(),
  /** Position in the server's list, from 0. */
  sortOrder: latest.count(),
  decryptedName: known.text(),
  muted: latest.flag(),
  mutedUntil: latest.text(),
  dndDays: latest.integer(),
  dndFromMinutes: latest.integer(),
  dndToMinutes: latest.integer(),
  dndTimezone: latest.text(),
};

export const CONTACT_FIELDS = {
  id: first.key(),
  displayName: latest.text(),
  username: latest.text(),
  email: { ...latest.required(), empty: '' },
  avatar: latest.text(),
  isOnline: latest.flag(),
  lastSeenAt: latest.text(),
  messagingReady: latest.flag(),
  readinessReason: latest.word<ReadinessReason>('READY'),
  aliasCiphertext: latest.text(),
  aliasVersion: latest.count(),
  noteCiphertext: latest.text(),
  noteVersion: latest.count(),
  /** From an earlier schema; only read. */
  customPhotoUri: separate.text(),
  photoCiphertext: latest.text(),
  photoVersion: latest.count(),
  avatarUrl: latest.text(),
};

/** An upload or download of a file. */
export const TRANSFER_FIELDS = {
  /** Uploads: chosen by the caller. Downloads: the attachment id. */
  id: first.key(),
  direction: first.required<'upload' | 'download'>(),
  status: latest.required<'in_progress' | 'completed' | 'failed' | 'paused' | 'cancelled'>(),
  /** Uploads: the chat the file is for. */
  conversationId: first.required(),
  attachmentId: latest.text(),
  /** Uploads: the source file. */
  localUri: latest.text(),
  /** The file's own encryption key. */
  keyB64: latest.text(),
  name: first.required(),
  mime: first.required(),
  kind: first.required<AttachmentKind>(),
  width: first.integer(),
  height: first.integer(),
  /** Size of the encrypted file. */
  totalBytes: latest.integer(),
  completedBytes: latest.count(),
  plainSize: latest.integer(),
  errorMessage: latest.text(),
  createdAt: first.required(),
  updatedAt: latest.required(),
};

export const CALL_FIELDS = {
  callId: first.key(),
  conversationId: latest.required(),
  peerUserId: latest.required(),
  peerDisplayName: latest.text(),
  peerUsername: latest.text(),
  peerAvatarUrl: latest.text(),
  isOutgoing: latest.flag(),
  media: latest.required<CallMedia>(),
  outcome: latest.text<CallOutcome>(),
  durationSeconds: latest.integer(),
  createdAt: latest.required(),
};
