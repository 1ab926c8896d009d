/** Spaces, their members and bots. */
import type { MemberRole, NotificationSchedule } from './chats';
import type { UserSummary } from './people';

/** Chats, records and preferences without a space belong to this one. Requests omit its id. */
export const LEGACY_SPACE_ID = '00000000-0000-4000-8000-000000000001';

export interface Space extends Partial<NotificationSchedule> {
  id: string;
  nameCiphertext: string | null;
  /** Null or empty if there is none. */
  descriptionCiphertext: string | null;
  nameCryptoFormat: string | null;
  avatarRef: string | null;
  /** The global space. */
  isLegacy: boolean;
  myRole: MemberRole;
  memberCount: number;
  /** Groups and channels. */
  groupCount: number;
  createdAt: string;
  /** The caller's own name in this space. */
  displayName?: string | null;
  muted: boolean;
  mutedUntil: string | null;
}

export type SpacePrefs = { muted: boolean; mutedUntil?: string } | NotificationSchedule;

export type SpaceBotRight = 'manage_members' | 'manage_groups' | 'message_members';

export interface SpaceMember {
  userId: string;
  role: MemberRole;
  /** Up to 16 characters. */
  tag: string | null;
  user: UserSummary;
  botRights?: SpaceBotRight[];
  botRequestedRights?: SpaceBotRight[];
}

/** A group or channel in the list from which a space's default groups are chosen. */
export interface AutoJoinGroup {
  id: string;
  titleCiphertext: string | null;
  avatarRef?: string | null;
  isOpen?: boolean;
  eligibleForAutoJoin?: boolean;
  /** New members of the space join it automatically. */
  autoJoinOnSpaceMembership: boolean;
}

/** An invitation for a specific user, who accepts or declines it. */
export interface SpaceJoinRequest {
  id: string;
  spaceId: string;
  status: 'PENDING' | 'ACCEPTED' | 'DECLINED' | 'EXPIRED' | 'REVOKED';
  expiresAt: string;
  /** The invitation is to the global space. */
  spaceIsLegacy: boolean;
  spaceNameCiphertext: string | null;
  spaceAvatarRef: string | null;
  inviteeUserId: string;
  inviteeDisplayName: string | null;
  inviteeUsername: string | null;
}

/** What an invite link leads to. */
export interface SpaceInvitePreview {
  spaceId: string;
  spaceNameCiphertext: string | null;
  spaceIsLegacy: boolean;
  spaceAvatarRef: string | null;
  revokedAt: string | null;
  alreadyMember: boolean;
}

/** The spaces that a device hides, as the server reports them. */
export interface SpaceVisibilityEntry {
  deviceId: string;
  hiddenSpaceIds: string[];
  /** The device shows other spaces, which are hidden on the requesting device. */
  hasOtherVisibleSpaces: boolean;
}

/** The complete list of spaces that a device will hide, not a difference. */
export interface SpaceVisibilityChange {
  deviceId: string;
  hiddenSpaceIds: string[];
}

export interface EmailCodeRequest {
  requestId: string;
  email?: string;
  resendAfterSeconds?: number;
}
