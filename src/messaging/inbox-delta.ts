import { parseEnvelope } from '@/model/parsers/messages';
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
} from '@/model/parsers/parser';
import type { MemberRole } from '@/model/types/chats';
import type { MessageEnvelope } from '@/model/types/messages';
import type { InboxColumn } from '@/storage/conversations';
import type { LocalConversationRecord } from '@/storage/types';

/**
 * The complete current state of a chat in the list. A removed chat may lack the other fields. Quiet hours and
 * the auto-delete timer stay unchanged when absent, and end when null.
 */
export interface InboxDeltaEntry extends Partial<Pick<LocalConversationRecord, InboxColumn>> {
  conversationId: string;
  removed?: boolean;
  hidden?: boolean;
  secret: boolean;
  spaceId: string | null;
  /** For groups: rises with every change of the name, photo or settings. */
  metadataVersion?: number;
  unreadCount: number;
  hasUnreadReaction?: boolean;
  lastMessageAt: string | null;
  lastMessageSequence: string | null;
  /** How far the other person of a direct chat has read. */
  peerRead?: { userId: string; sequence: string; readAt: string };
  /** The newest messages of the chat. */
  messages?: MessageEnvelope[];
}

export interface InboxDelta {
  revision: string;
  hasMore: boolean;
  conversations: InboxDeltaEntry[];
}

const parsePeerRead: RecordParser<NonNullable<InboxDeltaEntry['peerRead']>> = recordParser(
  { userId: orNull(isFilled), sequence: orNull(isSequence) },
  { readAt: or('', isTime) },
);

const parseEntry: RecordParser<InboxDeltaEntry> = recordParser(
  { conversationId: orNull(isFilled) },
  {
    removed: optional(isFlag),
    hidden: optional(isFlag),
    archived: or(false, isFlag),
    secret: or(false, isFlag),
    muted: or(false, isFlag),
    mutedUntil: orNull(isTime),
    dndDays: optionalOrNull(isInteger),
    dndFromMinutes: optionalOrNull(isInteger),
    dndToMinutes: optionalOrNull(isInteger),
    dndTimezone: optionalOrNull(isText),
    pinned: or(false, isFlag),
    spaceId: orNull(isText),
    metadataVersion: optional(isInteger),
    groupStateVersion: optional(isInteger),
    myRole: optional(isText<MemberRole>),
    unreadCount: or(0, isInteger),
    hasUnreadReaction: optional(isFlag),
    autoDeleteSeconds: optionalOrNull(isInteger),
    lastMessageAt: orNull(isTime),
    lastMessageSequence: orNull(isSequence),
    peerRead: (read) => parsePeerRead(read) ?? undefined,
    messages: listOr(undefined, parseEnvelope),
  },
);

export const parseInboxDelta: RecordParser<InboxDelta> = recordParser(
  { revision: orNull(isSequence), conversations: listOr(null, parseEntry) },
  { hasMore: or(false, isFlag) },
);
