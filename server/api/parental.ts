/**
 * Parental control from the guardians' side: registering or linking a child, its settings, decisions on
 * requests, and sharing control with other guardians.
 */
import { randomBytes } from 'node:crypto';
import type {
  ChildSettings,
  ParentalApproval,
  ParentalChild,
  ParentalPerson,
} from '../../src/model/types/parental';
import { type Account, findAccount, findAccountByLogin } from '../core/accounts.ts';
import { getAge } from '../core/birthday.ts';
import type { Core } from '../core/core.ts';
import { checkCode, sendCode } from '../core/email-codes.ts';
import { fail } from '../core/errors.ts';
import { type Fields, flag, text, texts } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { createPasswordHash } from './auth.ts';
import { readEmail, readNewPerson, registerPerson } from './auth-registration.ts';
import { addContact } from './contacts.ts';
import {
  ADULT_AGE,
  type Approval,
  endParentalControl,
  findChild,
  formatName,
  getGuardianRole,
  listGuardians,
  startParentalControl,
} from './parental-store.ts';
import { summarizePeople } from './people-summaries.ts';

const MAX_NEW_GUARDIANS = 3;

export const parentalRoutes = defineRoutes((api) => {
  api.get('/parental/me', ({ core, account }) => {
    const ids = listGuardians(core, account.id).map(({ userId }) => userId);
    return {
      isChild: !!findChild(core, account.id),
      guardians: describePeople(core, account.id, ids, { withEmail: true }),
    };
  });

  api.get('/parental/children', ({ core, account }) => {
    const children = core.db.all<{ childId: string }>(
      'SELECT childId FROM guardians WHERE userId = ? ORDER BY rowid',
      account.id,
    );
    return {
      children: children.map(({ childId }) => describeChild(core, account, childId)),
      linkExistingEnabled: true,
    };
  });

  api.post('/parental/children/register', async ({ core, account, body, ip }) => {
    assertCanBeGuardian(core, account);
    const person = readNewPerson(core, body, ip);
    if (getAge(core.clock.iso(), person.birthday) >= ADULT_AGE) throw fail(400, 'child_too_old');
    const password = randomBytes(9).toString('base64url');
    const stored = await createPasswordHash(password);
    const child = core.db.transaction(() => {
      const created = registerPerson(core, { ...person, ...stored }, ip);
      startParentalControl(core, created, account);
      return created;
    });
    core.mails.send({
      to: child.email,
      kind: 'child_password',
      subject: 'Пароль от аккаунта Kestrup',
      text: `${formatName(account)} создаёт вам аккаунт Kestrup. Адрес для входа: ${child.email}, пароль:\n\n${password}\n\nСменить его можно в разделе «Профиль → Безопасность».`,
      code: password,
    });
    return { child: describeChild(core, account, child.id) };
  });

  api.post('/parental/children/link/request-code', ({ core, account, body }) => {
    const child = requireLinkableChild(core, account, body);
    sendCode(core, 'child_link', `${account.id}:${child.id}`, {
      to: child.email,
      kind: 'child_link_code',
      subject: 'Родительский контроль Kestrup',
      intro: `${formatName(account)} хочет взять ваш аккаунт под родительский контроль. Код согласия:`,
      advice: 'Сообщите его, только если это ваш родитель и вы согласны.',
    });
  });

  api.post('/parental/children/link', ({ core, account, body }) => {
    const child = requireLinkableChild(core, account, body);
    const code = text(body, 'code', { max: 20 });
    checkCode(core, 'child_link', `${account.id}:${child.id}`, code, { missingCodeMessage: 'code expired' });
    startParentalControl(core, child, account);
    return { child: describeChild(core, account, child.id) };
  });

  api.get('/parental/children/:childId', ({ core, account, params }) => ({
    child: describeChild(core, account, params.childId),
  }));

  api.patch('/parental/children/:childId/settings', ({ core, account, params, body }) => {
    requireGuardianRole(core, account, params.childId);
    const { messagesMode, globalSpaceAllowed } = getChildSettings(core, params.childId);
    core.db.run(
      'UPDATE children SET messagesMode = ?, globalSpaceAllowed = ? WHERE userId = ?',
      body.messagesMode === undefined
        ? messagesMode
        : text(body, 'messagesMode', { pattern: /^(EVERYONE|APPROVAL|CONTACTS_ONLY|STRICT)$/ }),
      flag(body, 'globalSpaceAllowed', globalSpaceAllowed),
      params.childId,
    );
    return { settings: getChildSettings(core, params.childId) };
  });

  api.delete('/parental/children/:childId', ({ core, account, params }) => {
    assertOwner(core, account, params.childId);
    endParentalControl(core, params.childId);
  });

  api.get('/parental/children/:childId/approvals', ({ core, account, params }) => {
    requireGuardianRole(core, account, params.childId);
    const requests = core.db.all<Approval>(
      'SELECT * FROM approvals WHERE childId = ? ORDER BY rowid DESC',
      params.childId,
    );
    const people = describePeople(
      core,
      account.id,
      requests.map(({ userId }) => userId),
    );
    const approvals = requests.map(
      ({ id, status, direction }, index): ParentalApproval => ({
        id,
        status,
        direction,
        user: people[index]!,
      }),
    );
    return { approvals };
  });

  for (const [decision, status] of [
    ['approve', 'APPROVED'],
    ['decline', 'DECLINED'],
  ] as const) {
    api.post(`/parental/approvals/:requestId/${decision}`, ({ core, account, params }) => {
      const request = core.db.one<Approval>('SELECT * FROM approvals WHERE id = ?', params.requestId);
      if (!request || !getGuardianRole(core, request.childId, account.id)) throw fail(404, 'no such request');
      if (request.status !== status) core.db.transaction(() => applyDecision(core, request, status));
    });
  }

  api.delete('/parental/children/:childId/approvals/:userId', ({ core, account, params }) => {
    requireGuardianRole(core, account, params.childId);
    const { childId, userId } = params;
    core.db.transaction(() => {
      const revoked = core.db.all<Approval>(
        "DELETE FROM approvals WHERE childId = ? AND userId = ? AND status = 'APPROVED' RETURNING *",
        childId,
        userId,
      );
      if (revoked.some(({ direction }) => direction === 'CONTACT_ADD')) deleteContact(core, childId, userId);
    });
  });

  api.post('/parental/children/:childId/guardians', ({ core, account, params, body }) => {
    requireGuardianRole(core, account, params.childId);
    const child = findAccount(core, params.childId)!;
    const people = texts(body, 'userIds', MAX_NEW_GUARDIANS).map((id) => {
      const person = findAccount(core, id);
      if (!person || person.isBot) throw fail(404, 'user_not_found');
      assertCanBeGuardian(core, person);
      return person;
    });
    core.db.transaction(() => {
      for (const { id } of people) {
        const { changes } = core.db.run(
          "INSERT OR IGNORE INTO guardians (childId, userId, role) VALUES (?, ?, 'CO_GUARDIAN')",
          child.id,
          id,
        );
        if (changes === 0) continue;
        const message = `С вами поделились родительским контролем: ${formatName(child)}`;
        core.directory.sendNotice(id, { type: 'PARENTAL_GUARDIAN_ADDED', message });
      }
    });
  });

  api.delete('/parental/children/:childId/guardians/:userId', ({ core, account, params }) => {
    const { childId, userId } = params;
    if (userId !== account.id) assertOwner(core, account, childId);
    else if (requireGuardianRole(core, account, childId) === 'OWNER') throw fail(403, 'the owner stays');
    core.db.run('DELETE FROM guardians WHERE childId = ? AND userId = ?', childId, userId);
  });
});

/** Throws 404 for everyone else, so that no one learns who is a child. */
function requireGuardianRole(core: Core, account: Account, childId: string) {
  const role = getGuardianRole(core, childId, account.id);
  if (!role) throw fail(404, 'no such child');
  return role;
}

function assertOwner(core: Core, account: Account, childId: string) {
  if (requireGuardianRole(core, account, childId) !== 'OWNER') throw fail(403, 'only for the owner');
}

function assertCanBeGuardian(core: Core, account: Account) {
  if (findChild(core, account.id)) throw fail(409, 'already_under_control');
}

function requireLinkableChild(core: Core, account: Account, body: Fields) {
  assertCanBeGuardian(core, account);
  const child = findAccountByLogin(core, readEmail(text(body, 'email', { max: 320 })));
  if (!child || child.isBot) throw fail(404, 'user_not_found');
  if (child.id === account.id) throw fail(400, 'cannot_link_self');
  if (findChild(core, child.id)) throw fail(409, 'already_under_control');
  if (core.db.one('SELECT 1 FROM guardians WHERE userId = ?', child.id)) throw fail(409, 'child_is_guardian');
  if (!child.birthday) throw fail(400, 'birthday_required');
  if (getAge(core.clock.iso(), child.birthday) >= ADULT_AGE) throw fail(400, 'child_too_old');
  return child;
}

/** One decision applies in both directions: two users may write to each other or not. */
function applyDecision(core: Core, request: Approval, status: Approval['status']) {
  const { childId, userId, direction } = request;
  const isContact = direction === 'CONTACT_ADD';
  core.db.run(
    "UPDATE approvals SET status = ? WHERE childId = ? AND userId = ? AND (direction = 'CONTACT_ADD') = ?",
    status,
    childId,
    userId,
    isContact,
  );
  const isApproved = status === 'APPROVED';
  const wasApproved = request.status === 'APPROVED';
  if (isContact && isApproved) addRequestedContacts(core, request);
  if (isContact && wasApproved) deleteContact(core, childId, userId);
  const other = findAccount(core, userId);
  if (!other) return;
  core.directory.sendNotice(childId, {
    type: 'PARENTAL_APPROVAL_DECIDED',
    message: `Родитель ${isApproved ? '' : 'не '}одобрил ${isContact ? 'контакт' : 'переписку'}: ${formatName(other)}`,
  });
}

function addRequestedContacts(core: Core, { id, childId, userId }: Approval) {
  const requests = core.db.all<{ ownerId: string; isImported: 0 | 1 }>(
    'DELETE FROM contact_wishes WHERE approvalId = ? RETURNING ownerId, isImported',
    id,
  );
  for (const { ownerId, isImported } of requests) {
    addContact(core, ownerId, ownerId === childId ? userId : childId, isImported === 1);
  }
}

function deleteContact(core: Core, childId: string, userId: string) {
  core.db.run(
    'DELETE FROM contacts WHERE (ownerId, userId) IN (VALUES (?, ?), (?, ?))',
    childId,
    userId,
    userId,
    childId,
  );
  core.events.sendToAccounts([childId, userId], 'contacts.changed', {});
}

function getChildSettings(core: Core, childId: string): ChildSettings {
  const { messagesMode, globalSpaceAllowed } = findChild(core, childId)!;
  return { messagesMode, globalSpaceAllowed: globalSpaceAllowed === 1 };
}

function describeChild(core: Core, viewer: Account, childId: string): ParentalChild {
  const myRole = requireGuardianRole(core, viewer, childId);
  const guardians = listGuardians(core, childId);
  const ids = [childId, ...guardians.map(({ userId }) => userId)];
  const [user, ...people] = describePeople(core, viewer.id, ids, { withEmail: true });
  const pending = core.db.one<{ count: number }>(
    "SELECT count(*) AS count FROM approvals WHERE childId = ? AND status = 'PENDING'",
    childId,
  );
  return {
    user: user!,
    myRole,
    pendingCount: pending!.count,
    settings: getChildSettings(core, childId),
    guardians: people.map((person, index) => ({ ...person, role: guardians[index]!.role })),
  };
}

/** Returns the users in the order of `ids`. Only family members may see email addresses. */
function describePeople(core: Core, viewerId: string, ids: string[], { withEmail = false } = {}) {
  const people = summarizePeople(core, viewerId, ids);
  return ids.map((id): ParentalPerson => {
    const { displayName, username, email, avatarUrl } = people.get(id)!;
    const address = withEmail ? (findAccount(core, id)?.email ?? '') : email;
    return { id, displayName, username, email: address, avatarUrl: avatarUrl ?? null };
  });
}
