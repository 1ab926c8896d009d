import type {
  AutoJoinGroup,
  EmailCodeRequest,
  Space,
  SpaceBotRight,
  SpaceInvitePreview,
  SpaceJoinRequest,
  SpaceMember,
  SpaceVisibilityEntry,
} from '../types/spaces';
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

const invitedSpace = {
  spaceNameCiphertext: orNull(isText),
  spaceIsLegacy: or(false, isFlag),
  spaceAvatarRef: orNull(isText),
};

export const readSpaceJoinRequest: ReadRecord<SpaceJoinRequest> = recordReader(
  { id: orNull(isFilled), spaceId: orNull(isFilled), status: orNull(isText<SpaceJoinRequest['status']>) },
  {
    ...invitedSpace,
    expiresAt: or('', isTime),
    inviteeUserId: or('', isText),
    inviteeDisplayName: orNull(isText),
    inviteeUsername: orNull(isText),
  },
);

export const readSpaceInvitePreview: ReadRecord<SpaceInvitePreview> = recordReader(
  { spaceId: orNull(isFilled) },
  { ...invitedSpace, revokedAt: orNull(isTime), alreadyMember: or(false, isFlag) },
);

export const readVisibilityEntry: ReadRecord<SpaceVisibilityEntry> = recordReader(
  { deviceId: orNull(isFilled) },
  {
    hiddenSpaceIds: (ids) => (Array.isArray(ids) ? ids.filter(isFilled) : []),
    hasOtherVisibleSpaces: or(false, isFlag),
  },
);

export const readEmailCodeRequest: ReadRecord<EmailCodeRequest> = recordReader(
  { requestId: orNull(isFilled) },
  { email: ifTold(isFilled), resendAfterSeconds: ifTold(isInteger) },
);
