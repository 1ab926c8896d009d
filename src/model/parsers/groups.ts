import type { GroupInvitePreview, JoinStatus, WireTopic } from '../types/groups';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  optionalOrNull,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';

const text = orNull(isFilled);
const flag = or(false, isFlag);

export const parseInviteToken: RecordParser<{ token: string }> = recordParser({ token: text }, {});

export const parseInvitePreview: RecordParser<GroupInvitePreview> = recordParser(
  { conversationId: text },
  {
    groupTitle: optionalOrNull(isText),
    groupTitleCiphertext: optionalOrNull(isText),
    groupAvatarRef: optionalOrNull(isText),
    isChannel: flag,
    memberCount: or(0, isInteger),
    revokedAt: optionalOrNull(isTime),
    alreadyMember: flag,
    joinRequestPending: flag,
    joinRequestsEnabled: flag,
  },
);

export const parseTopic: RecordParser<WireTopic> = recordParser(
  { id: text, titleCiphertext: text },
  {
    iconEmoji: orNull(isFilled),
    createdBy: or('', isText),
    closedAt: orNull(isTime),
    createdAt: or('', isTime),
  },
);

/** A user who does not have to wait has joined. */
export const parseJoinStatus = (response: unknown): JoinStatus =>
  (response as { status?: unknown } | null)?.status === 'pending' ? 'pending' : 'joined';
