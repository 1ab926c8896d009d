/** Spaces, their members and bots. */
import type { MemberRole, NotificationSchedule } from './chats';
import type { UserSummary } from './people';

/** Chats, records and preferences without a space belong to this one; requests leave its id out. */
export const LEGACY_SPACE_ID = '00000000-0000-4000-8000-000000000001';

export interface Space extends Partial<NotificationSchedule> {
  id: string;
  nameCiphertext: string | null;
  /** Null or empty: none. */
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

/** A group or channel as the choice of a space's default groups lists it. */
export interface AutoJoinGroup {
  id: string;
  titleCiphertext: string | null;
  avatarRef?: string | null;
  isOpen?: boolean;
  eligibleForAutoJoin?: boolean;
  /** New members of the space join it by themselves. */
  autoJoinOnSpaceMembership: boolean;
}
