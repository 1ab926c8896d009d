/**
 * The central rule of parental control: whether two users may reach each other. It is checked for every
 * message, call and invitation, because guardians may change their minds.
 *
 *   assertCanReach(core, senderId, receiverId, spaceId);            // throws 403, and asks the guardians
 *   if (!canReach(core, 'calls', callerId, calleeId, spaceId)) …    // asks no one
 */

import type { PrivacyField, PrivacySettings } from '../../src/model/types/people';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import type { Chat } from './chats.ts';
import { type Child, findChild, getGuardianRole, requestApproval } from './parental-store.ts';

/** Ways to reach a user, each with a privacy setting of the same name. */
export type Reach = Extract<PrivacyField, 'messages' | 'calls' | 'groupInvites' | 'spaceInvites'>;

/**
 * Returns whether parental control allows `userId` contact with the other user, whoever starts it: "yes",
 * "no", or "ask" if a guardian must approve. Always "yes" if `userId` is not a child, even if the other is
 * one.
 */
function getVerdict(core: Core, userId: string, otherId: string, spaceId: string, reach: Reach) {
  const child = findChild(core, userId);
  if (!child || getGuardianRole(core, userId, otherId) || areInFamilySpace(core, userId, otherId, spaceId)) {
    return 'yes';
  }
  if (findAccount(core, otherId)?.isBot || !isSpaceAllowed(child, spaceId)) return 'no';
  if (reach === 'groupInvites' || reach === 'spaceInvites') return 'no';
  const areContacts = areMutualContacts(core, userId, otherId);
  if (reach === 'calls') return areContacts ? 'yes' : 'no';
  const { messagesMode } = child;
  if (messagesMode === 'EVERYONE' || isApproved(core, userId, otherId)) return 'yes';
  if (areContacts && messagesMode !== 'STRICT') return 'yes';
  return messagesMode === 'CONTACTS_ONLY' ? 'no' : 'ask';
}

/** Returns false if approval is required, without asking the guardians. */
export function canReach(core: Core, reach: Reach, fromId: string, toId: string, spaceId: string) {
  // A child may invite everyone it may write to.
  const senderReach = reach === 'calls' ? reach : 'messages';
  return (
    getVerdict(core, fromId, toId, spaceId, senderReach) === 'yes' &&
    getVerdict(core, toId, fromId, spaceId, reach) === 'yes'
  );
}

/** Throws unless `fromId` may write to `toId`. Asks the guardians if needed, except with `isDryRun`. */
export function assertCanReach(
  core: Core,
  fromId: string,
  toId: string,
  spaceId: string,
  { isDryRun = false } = {},
) {
  assertCanStartChat(core, fromId, toId, spaceId, { isDryRun });
  const verdict = getVerdict(core, toId, fromId, spaceId, 'messages');
  if (verdict === 'yes') return;
  // A refusal looks like one by privacy settings, so that the sender does not learn that this is a child.
  const isPending =
    verdict === 'ask' && (isDryRun || requestApproval(core, toId, fromId, 'INCOMING').status === 'PENDING');
  throw fail(403, isPending ? 'PARENTAL_APPROVAL_PENDING' : 'PRIVACY_MESSAGES_RESTRICTED');
}

/**
 * For opening a chat without writing yet. Restricts only children, not users who open a chat with a child.
 */
export function assertCanStartChat(
  core: Core,
  userId: string,
  otherId: string,
  spaceId: string,
  { isDryRun = false } = {},
) {
  const verdict = getVerdict(core, userId, otherId, spaceId, 'messages');
  if (verdict === 'yes') return;
  const isPending =
    verdict === 'ask' &&
    (isDryRun || requestApproval(core, userId, otherId, 'OUTGOING').status === 'PENDING');
  throw fail(403, isPending ? 'PARENTAL_CONTROL_RESTRICTED' : 'PARENTAL_SPACE_RESTRICTED');
}

/** For chats with many members. A child joins them only through its guardians, so only the space matters. */
export function assertCanUseSpace(core: Core, userId: string, { kind, spaceId }: Chat) {
  // No one else reads saved messages and notices, and the audience of a feed post is checked for each reader.
  if (kind === 'saved' || kind === 'notices' || kind === 'feed') return;
  const child = findChild(core, userId);
  if (child && !isSpaceAllowed(child, spaceId)) throw fail(403, 'PARENTAL_SPACE_RESTRICTED');
}

/** Children join by link, invitation or open group only where a guardian is owner or administrator. */
export function assertCanJoin(core: Core, userId: string, spaceId: string, conversationId?: string) {
  if (!canJoin(core, userId, spaceId, conversationId)) throw fail(403, 'PARENTAL_SPACE_RESTRICTED');
}

export const canJoin = (core: Core, userId: string, spaceId: string, conversationId?: string) =>
  !findChild(core, userId) || isManagedByGuardian(core, userId, spaceId, conversationId);

/** Returns the values a child sees in place of the privacy settings that its guardians control. */
export function getLockedPrivacy(core: Core, userId: string): Partial<PrivacySettings> {
  const child = findChild(core, userId);
  if (!child) return {};
  return {
    phone: 'CONTACTS',
    birthday: 'CONTACTS',
    messages: child.messagesMode === 'EVERYONE' ? 'EVERYONE' : 'CONTACTS',
    calls: 'CONTACTS',
    groupInvites: 'NOBODY',
    spaceInvites: 'NOBODY',
  };
}

const isSpaceAllowed = (child: Child, spaceId: string) =>
  spaceId !== LEGACY_SPACE_ID || child.globalSpaceAllowed === 1;

/** Returns whether both are in a space managed by a guardian, where nothing is restricted. */
function areInFamilySpace(core: Core, childId: string, otherId: string, spaceId: string) {
  const row = core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM space_members WHERE spaceId = ? AND userId IN (?, ?)',
    spaceId,
    childId,
    otherId,
  );
  return row!.count === 2 && isManagedByGuardian(core, childId, spaceId);
}

/** Returns whether a guardian is owner or administrator of the space, or of the group or channel. */
function isManagedByGuardian(core: Core, childId: string, spaceId: string, conversationId?: string) {
  return !!core.db.one(
    `SELECT 1 FROM guardians WHERE childId = ? AND userId IN
       (SELECT userId FROM space_members WHERE spaceId = ? AND role <> 'MEMBER' UNION ALL
        SELECT userId FROM conversation_members WHERE conversationId = ? AND role <> 'MEMBER' AND leftAt IS NULL)`,
    childId,
    spaceId,
    conversationId,
  );
}

function areMutualContacts(core: Core, userId: string, otherId: string) {
  const row = core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM contacts WHERE (ownerId, userId) IN (VALUES (?, ?), (?, ?))',
    userId,
    otherId,
    otherId,
    userId,
  );
  return row!.count === 2;
}

function isApproved(core: Core, childId: string, userId: string) {
  return !!core.db.one(
    `SELECT 1 FROM approvals
      WHERE childId = ? AND userId = ? AND status = 'APPROVED' AND direction <> 'CONTACT_ADD' LIMIT 1`,
    childId,
    userId,
  );
}
