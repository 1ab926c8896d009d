/**
 * Users as others may see them: privacy rules, presence, readiness.
 *
 *   const people = summarizePeople(core, account.id, userIds);    // Map: id → UserSummary
 *   if (!isAllowed(core, 'groupInvites', ownerId, viewerId, spaceId)) throw fail(403, …);
 */
import type {
  PrivacyField,
  PrivacySettings,
  ReadinessReason,
  UserSummary,
} from '../../src/model/types/people';
import { getAvatarUrl } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { onlineUserIds } from '../core/presence.ts';
import { canReach, getLockedPrivacy, type Reach } from './parental-rules.ts';

/** What strangers could misuse is visible only to contacts until the user changes it. */
const DEFAULT_PRIVACY: Readonly<PrivacySettings> = {
  lastSeen: 'EVERYONE',
  profilePhoto: 'EVERYONE',
  phone: 'CONTACTS',
  birthday: 'CONTACTS',
  messages: 'EVERYONE',
  calls: 'EVERYONE',
  groupInvites: 'EVERYONE',
  spaceInvites: 'EVERYONE',
  foundByEmail: 'EVERYONE',
  foundByUsername: 'EVERYONE',
  foundByPhone: 'EVERYONE',
};
/**
 * Replaces a child's own settings. EVERYONE leaves it to parental-rules.ts who may write to, call and invite
 * the child.
 */
const CHILD_PRIVACY: Readonly<Partial<PrivacySettings>> = {
  phone: 'CONTACTS',
  birthday: 'CONTACTS',
  messages: 'EVERYONE',
  calls: 'EVERYONE',
  groupInvites: 'EVERYONE',
  spaceInvites: 'EVERYONE',
};
export const PRIVACY_FIELDS = Object.keys(DEFAULT_PRIVACY) as PrivacyField[];

const RECENTLY_MS = 3 * 86_400_000;

/** A user's record, with what the privacy rules need to know about the viewer. */
export interface PersonRow {
  id: string;
  email: string;
  username: string;
  displayName: string;
  avatar: string | null;
  avatarKey: string | null;
  bio: string | null;
  birthday: string | null;
  phone: string | null;
  phoneVerified: 0 | 1;
  lastSeenAt: string | null;
  isBot: 0 | 1;
  isDemo: 0 | 1;
  deletedAt: string | null;
  privacy: string | null;
  isChild: 0 | 1;
  hasViewerAsContact: 0 | 1;
  hasBlockedViewer: 0 | 1;
  hasDevice: 0 | 1;
  hasPrekey: 0 | 1;
  /** Whether a device of the user was removed: messages then wait for the next one. */
  hadDevice: 0 | 1;
}

export function readPeople(core: Core, viewerId: string, userIds: Iterable<string>) {
  return core.db.all<PersonRow>(
    `SELECT id, email, username, displayName, avatar, avatarKey, bio, birthday, phone, phoneVerified, lastSeenAt,
            isBot, isDemo, deletedAt,
            (SELECT settings FROM privacy_settings WHERE userId = accounts.id) AS privacy,
            EXISTS (SELECT 1 FROM children WHERE userId = accounts.id) AS isChild,
            EXISTS (SELECT 1 FROM contacts WHERE ownerId = accounts.id AND userId = ?) AS hasViewerAsContact,
            EXISTS (SELECT 1 FROM blocks WHERE userId = accounts.id AND blockedId = ?) AS hasBlockedViewer,
            EXISTS (SELECT 1 FROM devices WHERE userId = accounts.id) AS hasDevice,
            EXISTS (SELECT 1 FROM devices JOIN prekeys ON deviceId = devices.id
                     WHERE userId = accounts.id) AS hasPrekey,
            EXISTS (SELECT 1 FROM sessions WHERE userId = accounts.id AND endReason = 'device') AS hadDevice
       FROM accounts WHERE id IN (SELECT value FROM json_each(?))`,
    viewerId,
    viewerId,
    JSON.stringify([...new Set(userIds)]),
  );
}

export function summarizePeople(core: Core, viewerId: string, userIds: Iterable<string>) {
  const online = onlineUserIds(core);
  return new Map(
    readPeople(core, viewerId, userIds).map((person) => [
      person.id,
      summarize(core, viewerId, person, online.has(person.id)),
    ]),
  );
}

function summarize(core: Core, viewerId: string, person: PersonRow, isConnected: boolean): UserSummary {
  const isDeleted = person.deletedAt !== null;
  const showsPhoto = !isDeleted && isAllowedByPrivacy(person, viewerId, 'profilePhoto');
  return {
    id: person.id,
    displayName: isDeleted ? 'Удалённый аккаунт' : person.displayName,
    username: isDeleted ? null : person.username,
    email: person.id === viewerId ? person.email : '',
    avatar: showsPhoto ? person.avatar : null,
    avatarUrl: showsPhoto ? getAvatarUrl(core, person) : null,
    ...describePresence(core, viewerId, person, isConnected),
    ...getReadiness(person),
    isBot: person.isBot === 1,
  };
}

function describePresence(core: Core, viewerId: string, person: PersonRow, isConnected: boolean) {
  if (person.isBot) return { isOnline: true, lastSeenAt: null, lastSeenApprox: null };
  if (!person.hasBlockedViewer && !person.deletedAt && isAllowedByPrivacy(person, viewerId, 'lastSeen')) {
    return { isOnline: isConnected, lastSeenAt: person.lastSeenAt, lastSeenApprox: null };
  }
  const isRecent = person.lastSeenAt && Date.parse(person.lastSeenAt) > core.clock.now() - RECENTLY_MS;
  return {
    isOnline: false,
    lastSeenAt: null,
    lastSeenApprox: isRecent && !person.deletedAt ? 'recently' : 'long_ago',
  };
}

/** Demo users can receive messages before anyone has signed in as them. */
export function getReadiness(
  person: Pick<PersonRow, 'isBot' | 'isDemo' | 'deletedAt' | 'hasDevice' | 'hasPrekey' | 'hadDevice'>,
): { messagingReady: boolean; readinessReason: ReadinessReason } {
  if (person.deletedAt) return { messagingReady: false, readinessReason: 'DELETED' };
  const isReachable = person.hasDevice ? person.hasPrekey : person.hadDevice;
  if (person.isBot || person.isDemo || isReachable) return { messagingReady: true, readinessReason: 'READY' };
  return { messagingReady: false, readinessReason: person.hasDevice ? 'NO_PREKEYS' : 'NO_DEVICE' };
}

export function getStoredPrivacy(core: Core, userId: string): Partial<PrivacySettings> {
  const row = core.db.one<{ settings: string }>(
    'SELECT settings FROM privacy_settings WHERE userId = ?',
    userId,
  );
  return row ? JSON.parse(row.settings) : {};
}

export function getPrivacySettings(core: Core, userId: string): PrivacySettings {
  return { ...DEFAULT_PRIVACY, ...getStoredPrivacy(core, userId), ...getLockedPrivacy(core, userId) };
}

/**
 * Returns whether the user's own privacy rule lets the viewer see or do this. Blocks are checked separately.
 */
export function isAllowedByPrivacy(
  person: Pick<PersonRow, 'id' | 'privacy' | 'isChild' | 'hasViewerAsContact'>,
  viewerId: string,
  field: PrivacyField,
) {
  if (person.id === viewerId) return true;
  const settings: Partial<PrivacySettings> = person.privacy ? JSON.parse(person.privacy) : {};
  const locked = person.isChild ? CHILD_PRIVACY[field] : undefined;
  const audience = locked ?? settings[field] ?? DEFAULT_PRIVACY[field];
  return audience === 'EVERYONE' || (audience === 'CONTACTS' && person.hasViewerAsContact === 1);
}

/** For actions between two users: checks the privacy rule, blocks and parental control. */
export function isAllowed(core: Core, field: Reach, ownerId: string, viewerId: string, spaceId: string) {
  if (ownerId === viewerId) return true;
  const [owner] = readPeople(core, viewerId, [ownerId]);
  if (!owner || owner.hasBlockedViewer || !isAllowedByPrivacy(owner, viewerId, field)) return false;
  return canReach(core, field, viewerId, ownerId, spaceId);
}

/** Returns the viewers whom the owner's privacy rule allows and the owner has not blocked. */
export function filterAllowed(core: Core, field: PrivacyField, ownerId: string, viewerIds: string[]) {
  const audience = getPrivacySettings(core, ownerId)[field];
  if (audience === 'NOBODY') return [];
  return core.db
    .all<{ id: string }>(
      `SELECT DISTINCT value AS id FROM json_each(?)
        WHERE value NOT IN (SELECT blockedId FROM blocks WHERE userId = ?)
          AND (? OR value IN (SELECT userId FROM contacts WHERE ownerId = ?))`,
      JSON.stringify(viewerIds),
      ownerId,
      audience === 'EVERYONE',
      ownerId,
    )
    .map(({ id }) => id);
}

export function hasBlocked(core: Core, userId: string, blockedId: string) {
  return !!core.db.one('SELECT 1 FROM blocks WHERE userId = ? AND blockedId = ?', userId, blockedId);
}
