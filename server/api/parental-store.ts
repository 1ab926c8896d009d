/**
 * Children's accounts, their guardians, and requests for approval. parental-rules.ts defines whom a child may
 * reach without approval.
 */
import { randomUUID } from 'node:crypto';
import type { GuardianRole, MessagesMode, ParentalApproval } from '../../src/model/types/parental';
import { type Account, findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';

export const PARENTAL_TABLES = `
CREATE TABLE IF NOT EXISTS children (
  userId TEXT PRIMARY KEY REFERENCES accounts (id),
  messagesMode TEXT NOT NULL,              -- EVERYONE, APPROVAL, CONTACTS_ONLY, STRICT
  globalSpaceAllowed INTEGER NOT NULL,
  endsOn TEXT NOT NULL                     -- 18th birthday, as the profile said when control started
) WITHOUT ROWID;
CREATE TABLE IF NOT EXISTS guardians (
  childId TEXT NOT NULL REFERENCES children (userId) ON DELETE CASCADE,
  userId TEXT NOT NULL REFERENCES accounts (id),
  role TEXT NOT NULL,                      -- OWNER, CO_GUARDIAN
  PRIMARY KEY (childId, userId)
);
CREATE INDEX IF NOT EXISTS guardians_user ON guardians (userId);
CREATE TABLE IF NOT EXISTS approvals (
  id TEXT PRIMARY KEY,
  childId TEXT NOT NULL REFERENCES children (userId) ON DELETE CASCADE,
  userId TEXT NOT NULL REFERENCES accounts (id), -- the other person
  direction TEXT NOT NULL,                 -- INCOMING, OUTGOING, CONTACT_ADD
  status TEXT NOT NULL,                    -- PENDING, APPROVED, DECLINED
  UNIQUE (childId, userId, direction)
);
-- Contacts to add once the guardians approve.
CREATE TABLE IF NOT EXISTS contact_wishes (
  approvalId TEXT NOT NULL REFERENCES approvals (id) ON DELETE CASCADE,
  ownerId TEXT NOT NULL REFERENCES accounts (id),
  isImported INTEGER NOT NULL,
  PRIMARY KEY (approvalId, ownerId)
) WITHOUT ROWID;
`;

export interface Child {
  userId: string;
  messagesMode: MessagesMode;
  globalSpaceAllowed: 0 | 1;
}

export type Approval = Pick<ParentalApproval, 'id' | 'status' | 'direction'> & {
  childId: string;
  userId: string;
};

export const ADULT_AGE = 18;

export const formatName = ({ displayName, username }: Account) => `${displayName} (@${username})`;

/** Returns undefined for anyone who is not under parental control. */
export function findChild(core: Core, userId: string) {
  return core.db.one<Child>('SELECT * FROM children WHERE userId = ?', userId);
}

/** Returns the guardians, owner first. */
export function listGuardians(core: Core, childId: string) {
  return core.db.all<{ userId: string; role: GuardianRole }>(
    "SELECT userId, role FROM guardians WHERE childId = ? ORDER BY role = 'OWNER' DESC, rowid",
    childId,
  );
}

export function getGuardianRole(core: Core, childId: string, userId: string) {
  return core.db.one<{ role: GuardianRole }>(
    'SELECT role FROM guardians WHERE childId = ? AND userId = ?',
    childId,
    userId,
  )?.role;
}

export function startParentalControl(core: Core, child: Account, owner: Account) {
  const [year, ...monthAndDay] = child.birthday!.split('-');
  core.db.transaction(() => {
    core.db.run(
      "INSERT INTO children (userId, messagesMode, globalSpaceAllowed, endsOn) VALUES (?, 'APPROVAL', 1, ?)",
      child.id,
      [Number(year) + ADULT_AGE, ...monthAndDay].join('-'),
    );
    core.db.run("INSERT INTO guardians (childId, userId, role) VALUES (?, ?, 'OWNER')", child.id, owner.id);
    const message = `Ваш аккаунт теперь под родительским контролем. Родитель: ${formatName(owner)}`;
    core.directory.sendNotice(child.id, { type: 'PARENTAL_LINKED', message });
  });
}

export function endParentalControl(core: Core, childId: string) {
  core.db.transaction(() => {
    core.db.run('DELETE FROM children WHERE userId = ?', childId);
    core.directory.sendNotice(childId, { type: 'PARENTAL_RELEASED', message: 'Родительский контроль снят' });
  });
}

/** For deleted accounts. Their children stay with the other guardian; without one, parental control ends. */
export function leaveFamily(core: Core, userId: string) {
  core.db.run('DELETE FROM children WHERE userId = ?', userId);
  core.db.run('DELETE FROM approvals WHERE userId = ?', userId);
  const formerChildren = core.db.all<{ childId: string; role: GuardianRole }>(
    'DELETE FROM guardians WHERE userId = ? RETURNING childId, role',
    userId,
  );
  for (const { childId, role } of formerChildren) {
    const [successor] = listGuardians(core, childId);
    if (!successor) endParentalControl(core, childId);
    else if (role === 'OWNER') {
      core.db.run(
        "UPDATE guardians SET role = 'OWNER' WHERE childId = ? AND userId = ?",
        childId,
        successor.userId,
      );
    }
  }
}

/**
 * Asks the guardians for approval, but only once: after that, returns the existing request and its status.
 */
export function requestApproval(
  core: Core,
  childId: string,
  userId: string,
  direction: Approval['direction'],
  actorId = direction === 'INCOMING' ? userId : childId,
) {
  const existing = core.db.one<Approval>(
    'SELECT * FROM approvals WHERE childId = ? AND userId = ? AND direction = ?',
    childId,
    userId,
    direction,
  );
  if (existing) return existing;
  const request: Approval = { id: randomUUID(), childId, userId, direction, status: 'PENDING' };
  const actor = findAccount(core, actorId)!;
  const other = findAccount(core, actorId === childId ? userId : childId)!;
  const action = direction === 'CONTACT_ADD' ? 'добавить в контакты' : 'написать';
  const notice = {
    type: 'PARENTAL_APPROVAL_REQUEST',
    requestId: request.id,
    actorUserId: actorId,
    message: `${formatName(actor)} хочет ${action}: ${formatName(other)}`,
  };
  // A message that needs approval is rejected with an error, but the guardians must still be notified.
  core.events.sendAnyway(() =>
    core.db.transaction(() => {
      core.db.run(
        'INSERT INTO approvals (id, childId, userId, direction, status) VALUES (?, ?, ?, ?, ?)',
        request.id,
        childId,
        userId,
        direction,
        request.status,
      );
      for (const guardian of listGuardians(core, childId)) core.directory.sendNotice(guardian.userId, notice);
    }),
  );
  return request;
}

/**
 * Contacts may call a child, so guardians approve each one. Returns the status of a missing approval, or
 * undefined if there is none.
 */
export function requestContactApproval(core: Core, ownerId: string, userId: string, isImported: boolean) {
  // Either of the two may be a child, or both.
  const pairs = [
    [ownerId, userId],
    [userId, ownerId],
  ] as const;
  const unapproved = pairs
    .filter(([childId, otherId]) => findChild(core, childId) && !getGuardianRole(core, childId, otherId))
    .map(([childId, otherId]) => requestApproval(core, childId, otherId, 'CONTACT_ADD', ownerId))
    .filter(({ status }) => status !== 'APPROVED');
  for (const { id } of unapproved) {
    core.db.run(
      'INSERT OR REPLACE INTO contact_wishes (approvalId, ownerId, isImported) VALUES (?, ?, ?)',
      id,
      ownerId,
      isImported,
    );
  }
  return (unapproved.find(({ status }) => status === 'DECLINED') ?? unapproved[0])?.status;
}

/** Parental control ends automatically at 18. */
export function startParentalControlExpiry(core: Core) {
  core.clock.every(60_000, () => {
    if (core.isClosed) return;
    const adults = core.db.all<{ userId: string }>(
      'SELECT userId FROM children WHERE endsOn <= ?',
      core.clock.iso().slice(0, 10),
    );
    for (const { userId } of adults) endParentalControl(core, userId);
  });
}
