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
import { parseRole } from './chats';
import {
  isFilled,
  isFlag,
  isInteger,
  isText,
  isTime,
  listOr,
  optional,
  optionalOrNull,
  or,
  orNull,
  type RecordParser,
  recordParser,
} from './parser';
import { parsePerson } from './people';

export const parseSpace: RecordParser<Space> = recordParser(
  { id: orNull(isFilled) },
  {
    nameCiphertext: orNull(isText),
    descriptionCiphertext: orNull(isText),
    nameCryptoFormat: orNull(isText),
    avatarRef: orNull(isText),
    isLegacy: or(false, isFlag),
    myRole: parseRole,
    memberCount: or(0, isInteger),
    groupCount: or(0, isInteger),
    createdAt: or('', isTime),
    displayName: optionalOrNull(isText),
    muted: or(false, isFlag),
    mutedUntil: orNull(isTime),
    dndDays: optionalOrNull(isInteger),
    dndFromMinutes: optionalOrNull(isInteger),
    dndToMinutes: optionalOrNull(isInteger),
    dndTimezone: optionalOrNull(isText),
  },
);

const botRights = listOr(undefined, orNull(isText<SpaceBotRight>));

export const parseSpaceMember: RecordParser<SpaceMember> = recordParser(
  { userId: orNull(isFilled), user: parsePerson },
  { role: parseRole, tag: orNull(isText), botRights, botRequestedRights: botRights },
);

export const parseAutoJoinGroup: RecordParser<AutoJoinGroup> = recordParser(
  { id: orNull(isFilled) },
  {
    titleCiphertext: orNull(isText),
    avatarRef: optionalOrNull(isText),
    isOpen: optional(isFlag),
    eligibleForAutoJoin: optional(isFlag),
    autoJoinOnSpaceMembership: or(false, isFlag),
  },
);

const invitedSpace = {
  spaceNameCiphertext: orNull(isText),
  spaceIsLegacy: or(false, isFlag),
  spaceAvatarRef: orNull(isText),
};

export const parseSpaceJoinRequest: RecordParser<SpaceJoinRequest> = recordParser(
  { id: orNull(isFilled), spaceId: orNull(isFilled), status: orNull(isText<SpaceJoinRequest['status']>) },
  {
    ...invitedSpace,
    expiresAt: or('', isTime),
    inviteeUserId: or('', isText),
    inviteeDisplayName: orNull(isText),
    inviteeUsername: orNull(isText),
  },
);

export const parseSpaceInvitePreview: RecordParser<SpaceInvitePreview> = recordParser(
  { spaceId: orNull(isFilled) },
  { ...invitedSpace, revokedAt: orNull(isTime), alreadyMember: or(false, isFlag) },
);

export const parseVisibilityEntry: RecordParser<SpaceVisibilityEntry> = recordParser(
  { deviceId: orNull(isFilled) },
  {
    hiddenSpaceIds: (ids) => (Array.isArray(ids) ? ids.filter(isFilled) : []),
    hasOtherVisibleSpaces: or(false, isFlag),
  },
);

export const parseEmailCodeRequest: RecordParser<EmailCodeRequest> = recordParser(
  { requestId: orNull(isFilled) },
  { email: optional(isFilled), resendAfterSeconds: optional(isInteger) },
);
