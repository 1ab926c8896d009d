import type { AutoJoinGroup, Space, SpaceBotRight, SpaceMember } from '../types/spaces';
import { readRole } from './chats';
import { readPerson } from './people';
import {
  ifTold,
  ifToldOrNull,
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  listOr,
  or,
  orNull,
  type ReadRecord,
  recordReader,
} from './reader';

export const readSpace: ReadRecord<Space> = recordReader(
  { id: orNull(isFilled) },
  {
    nameCiphertext: orNull(isText),
    descriptionCiphertext: orNull(isText),
    nameCryptoFormat: orNull(isText),
    avatarRef: orNull(isText),
    isLegacy: or(false, isFlag),
    myRole: readRole,
    memberCount: or(0, isInteger),
    groupCount: or(0, isInteger),
    createdAt: or('', isTime),
    displayName: ifToldOrNull(isText),
    muted: or(false, isFlag),
    mutedUntil: orNull(isTime),
    dndDays: ifToldOrNull(isInteger),
    dndFromMinutes: ifToldOrNull(isInteger),
    dndToMinutes: ifToldOrNull(isInteger),
    dndTimezone: ifToldOrNull(isText),
  },
);

const botRights = listOr(undefined, orNull(isText<SpaceBotRight>));

export const readSpaceMember: ReadRecord<SpaceMember> = recordReader(
  { userId: orNull(isFilled), user: readPerson },
  { role: readRole, tag: orNull(isText), botRights, botRequestedRights: botRights },
);

export const readAutoJoinGroup: ReadRecord<AutoJoinGroup> = recordReader(
  { id: orNull(isFilled) },
  {
    titleCiphertext: orNull(isText),
    avatarRef: ifToldOrNull(isText),
    isOpen: ifTold(isFlag),
    eligibleForAutoJoin: ifTold(isFlag),
    autoJoinOnSpaceMembership: or(false, isFlag),
  },
);
