import type { GroupInvitePreview, JoinStatus, WireTopic } from '../types/groups';
import {
  ifToldOrNull,
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

const text = orNull(isFilled);
const flag = or(false, isFlag);

export const readInviteToken: ReadRecord<{ token: string }> = recordReader({ token: text }, {});

export const readInvitePreview: ReadRecord<GroupInvitePreview> = recordReader(
  { conversationId: text },
  {
    groupTitle: ifToldOrNull(isText),
    groupTitleCiphertext: ifToldOrNull(isText),
    groupAvatarRef: ifToldOrNull(isText),
    isChannel: flag,
    memberCount: or(0, isInteger),
    revokedAt: ifToldOrNull(isTime),
    alreadyMember: flag,
    joinRequestPending: flag,
    joinRequestsEnabled: flag,
  },
);

export const readTopic: ReadRecord<WireTopic> = recordReader(
  { id: text, titleCiphertext: text },
  {
    iconEmoji: orNull(isFilled),
    createdBy: or('', isText),
    closedAt: orNull(isTime),
    createdAt: or('', isTime),
  },
);

/** A user who does not have to wait has joined. */
export const readJoinStatus = (answer: unknown): JoinStatus =>
  (answer as { status?: unknown } | null)?.status === 'pending' ? 'pending' : 'joined';
