/** The records of the account's database, as the repositories return them. Types only. */
import type { OutgoingAttachment } from '@/model/contents/attachments';
import type { ConversationMember } from '@/model/types/chats';
import type { MessageReaction } from '@/model/types/messages';
import type { MessageDecodeStatus } from '@/model/types/timeline';
import type { RecordOf } from './field-types';
import type { CHAT_FIELDS, CONTACT_FIELDS, MESSAGE_FIELDS, OUTGOING_FIELDS, SPACE_FIELDS } from './fields';

export type { ConversationMember, MessageDecodeStatus, MessageReaction };

export interface LocalConversationRecord extends RecordOf<typeof CHAT_FIELDS> {}

/** The newest message of a chat, as shown in the chat list. */
export interface ConversationPreview {
  conversationId: string;
  sequence: string;
  createdAt: string;
  senderId: string | null;
  previewText: string | null;
  previewStatus: string | null;
  previewKind?: string | null;
  previewCallerId?: string | null;
  previewCallOutcome?: string | null;
}

/** A member's names, for lists that show nothing else. */
export interface MemberProfile {
  displayName: string | null;
  username: string | null;
  email: string;
}

/** A message as received: its body is still encrypted. */
export interface LocalMessageRecord extends RecordOf<typeof MESSAGE_FIELDS> {}

/** The decrypted text of a message. */
export interface MessageView {
  messageId: string;
  conversationId: string;
  renderText: string | null;
  decodeStatus: MessageDecodeStatus;
  decodedAt: string | null;
}

/** A message whose text can be searched. */
export interface DecodedMessageText {
  messageId: string;
  conversationId: string;
  renderText: string;
  sequence: string;
  createdAt: string;
  senderId: string | null;
}

export interface MessageLocation {
  messageId: string;
  conversationId: string;
}

/** How much of a chat's history is on the device. */
export interface ConversationSyncState {
  conversationId: string;
  newestSequence: string | null;
  oldestSequence: string | null;
  nextHistoryCursor: string | null;
  hasMoreHistory: boolean;
  lastSyncedAt: string | null;
  /** Where the feed of changes to older messages continues. Only written by `setChangeRevision`. */
  changeRevision?: string | null;
}

/** A message that the server has not accepted yet. */
export interface PendingOutgoingMessage
  extends Omit<RecordOf<typeof OUTGOING_FIELDS>, `attachment${string}`> {
  /** In the order of the attachments. */
  attachmentTransferIds: string[];
  attachments: OutgoingAttachment[];
}

export type PendingSendStatus = PendingOutgoingMessage['sendStatus'];

/** Exactly one of the three lists is present; it may repeat an id. */
export type LocalMessagesChange =
  | {
      conversationIds: string[];
      /** Everything received there was deleted. */
      areCleared?: true;
      messageIds?: undefined;
      rowKeys?: undefined;
    }
  | { messageIds: string[]; conversationIds?: undefined; rowKeys?: undefined }
  /** The row keys of unsent messages. */
  | { rowKeys: string[]; conversationIds?: undefined; messageIds?: undefined };

export type PendingOperationKind =
  'reaction_set' | 'reaction_clear' | 'message_edit' | 'message_delete' | 'conversation_prefs';

/** A change that waits for the server. */
export interface PendingOperation {
  operationId: string;
  /** A newer operation with the same key replaces this one. */
  dedupeKey: string;
  kind: PendingOperationKind;
  conversationId: string;
  /** The message, if the change concerns one. */
  targetId: string | null;
  payload: Record<string, unknown> | null;
  createdAt: string;
  attemptCount: number;
  lastErrorMessage: string | null;
}

export type NewPendingOperation = Omit<
  PendingOperation,
  'createdAt' | 'attemptCount' | 'lastErrorMessage'
> & {
  /** Keeps fields of the replaced operation that the new payload lacks. */
  mergePayload?: boolean;
};

export interface LocalContactRecord extends RecordOf<typeof CONTACT_FIELDS> {}

/** Decrypted texts with the version they were decrypted from. A null text is a valid result. */
export interface ContactAliasCache {
  contactUserId: string;
  decryptedAlias: string | null;
  decryptedAliasVersion: number;
}

export interface ContactNoteCache {
  contactUserId: string;
  decryptedNote: string | null;
  decryptedNoteVersion: number;
}

export interface ContactPhotoCache {
  contactUserId: string;
  decryptedPhoto: string | null;
  decryptedPhotoVersion: number;
}

export interface LocalSpaceRecord extends RecordOf<typeof SPACE_FIELDS> {}
