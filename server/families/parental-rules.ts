/**
 * The one question of parental control: whether two people may reach each other. It is asked at every message,
 * call and invitation, because a guardian may change his mind.
 *
 *   checkMayReach(core, senderId, receiverId, spaceId);             // 403, and the guardians are asked
 *   if (!mayReach(core, 'calls', callerId, calleeId, spaceId)) …    // asks nobody
 */

import type { PrivacyField, PrivacySettings } from '../../src/model/types/people';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import type { Chat } from './chats.ts';
import { askGuardians, type Child, findChild, guardianRole } from './parental-store.ts';

export type Reach = Extract<PrivacyField, 'messages' | 'calls' | 'groupInvites' | 'spaceInvites'>;

/** What control says about the first of two people, if that is a child. "ask": not before the guardians agree. */
function judge(core: Core, userId: string, otherId: string, spaceId: string, reach: Reach) {
  const child = findChild(core, userId);
  if (!child || guardianRole(core, userId, otherId) || shareFamilySpace(core, userId, otherId, spaceId)) {
    return 'yes';
  }
  if (findAccount(core, otherId)?.isBot || !isSpaceOpen(child, spaceId)) return 'no';
  if (reach === 'groupInvites' || reach === 'spaceInvites') return 'no';
  const areContacts = haveEachOther(core, userId, otherId);
  if (reach === 'calls') return areContacts ? 'yes' : 'no';
  const { messagesMode } = child;
  if (messagesMode === 'EVERYONE' || isApproved(core, userId, otherId)) return 'yes';
  if (areContacts && messagesMode !== 'STRICT') return 'yes';
  return messagesMode === 'CONTACTS_ONLY' ? 'no' : 'ask';
}

/** Without asking the guardians. */
export function mayReach(core: Core, reach: Reach, fromId: string, toId: string, spaceId: string) {
  // A child invites those to whom it may write.
  const ownReach = reach === 'calls' ? reach : 'messages';
  return (
    judge(core, fromId, toId, spaceId, ownReach) === 'yes' &&
    judge(core, toId, fromId, spaceId, reach) === 'yes'
  );
}

/** For a message. With `isTrial` nobody is asked. */
export function checkMayReach(
  core: Core,
  fromId: string,
  toId: string,
  spaceId: string,
  { isTrial = false } = {},
) {
  checkMayBegin(core, fromId, toId, spaceId, { isTrial });
  const verdict = judge(core, toId, fromId, spaceId, 'messages');
  if (verdict === 'yes') return;
  // Others are not told that this is a child.
  const isWaiting =
    verdict === 'ask' && (isTrial || askGuardians(core, toId, fromId, 'INCOMING').status === 'PENDING');
  throw fail(403, isWaiting ? 'PARENTAL_APPROVAL_PENDING' : 'PRIVACY_MESSAGES_RESTRICTED');
}

/** For a chat in which nothing is written yet: only a child that opens it is refused. */
export function checkMayBegin(
  core: Core,
  userId: string,
  otherId: string,
  spaceId: string,
  { isTrial = false } = {},
) {
  const verdict = judge(core, userId, otherId, spaceId, 'messages');
  if (verdict === 'yes') return;
  const isWaiting =
    verdict === 'ask' && (isTrial || askGuardians(core, userId, otherId, 'OUTGOING').status === 'PENDING');
  throw fail(403, isWaiting ? 'PARENTAL_CONTROL_RESTRICTED' : 'PARENTAL_SPACE_RESTRICTED');
}

/** For chats of many people, into which a child comes by its guardians only. */
export function checkMayTakePart(core: Core, userId: string, { kind, spaceId }: Chat) {
  // Whom a post reaches is asked for each of its readers.
  if (kind === 'saved' || kind === 'notices' || kind === 'feed') return;
  const child = findChild(core, userId);
  if (child && !isSpaceOpen(child, spaceId)) throw fail(403, 'PARENTAL_SPACE_RESTRICTED');
}

/** For a link, an open group or an invitation: a child follows them to where one of its guardians leads. */
export function checkMayEnter(core: Core, userId: string, spaceId: string, conversationId?: string) {
  if (!mayEnter(core, userId, spaceId, conversationId)) throw fail(403, 'PARENTAL_SPACE_RESTRICTED');
}

export const mayEnter = (core: Core, userId: string, spaceId: string, conversationId?: string) =>
  !findChild(core, userId) || isLedByGuardian(core, userId, spaceId, conversationId);

/** What a child's own privacy settings show in place of the rules that its guardians have taken over. */
export function lockedPrivacy(core: Core, userId: string): Partial<PrivacySettings> {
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

const isSpaceOpen = (child: Child, spaceId: string) =>
  spaceId !== LEGACY_SPACE_ID || child.globalSpaceAllowed === 1;

/** Both are in a space that a guardian leads: nothing is limited there. */
function shareFamilySpace(core: Core, childId: string, otherId: string, spaceId: string) {
  const row = core.db.one<{ count: number }>(
    'SELECT count(*) AS count FROM space_members WHERE spaceId = ? AND userId IN (?, ?)',
    spaceId,
    childId,
    otherId,
  );
  return row!.count === 2 && isLedByGuardian(core, childId, spaceId);
}

/** The space, or else the group or channel. */
function isLedByGuardian(core: Core, childId: string, spaceId: string, conversationId?: string) {
  return !!core.db.one(
    `SELECT 1 FROM guardians WHERE childId = ? AND userId IN
       (SELECT userId FROM space_members WHERE spaceId = ? AND role <> 'MEMBER' UNION ALL
        SELECT userId FROM conversation_members WHERE conversationId = ? AND role <> 'MEMBER' AND leftAt IS NULL)`,
    childId,
    spaceId,
    conversationId,
  );
}

function haveEachOther(core: Core, userId: string, otherId: string) {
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
