/** Contacts, the copy of the phone book, blocks and reports. Only the owner can see them. */
import { randomUUID } from 'node:crypto';
import type { Contact } from '../../src/model/types/people';
import { findAccount } from '../core/accounts.ts';
import type { Core } from '../core/core.ts';
import { fail } from '../core/errors.ts';
import { flag, optionalText, records, text } from '../core/input.ts';
import { changePresenceAudience } from '../core/presence.ts';
import { defineRoutes } from '../core/routes.ts';
import { requireMessageAccess } from './messages-store.ts';
import { requestContactApproval } from './parental-store.ts';
import { isAllowedByPrivacy, readPeople, summarizePeople } from './people-summaries.ts';

const MAX_ENCRYPTED_LENGTH = { alias: 5000, note: 50_000, photo: 2_000_000 };
const REASON_PATTERN =
  /^(DISLIKE|CHILD_ABUSE|VIOLENCE|ILLEGAL_GOODS|ADULT|PERSONAL_DATA|SCAM|COPYRIGHT|SPAM|OTHER)$/;

type EncryptedFields = Pick<
  Contact,
  'aliasCiphertext' | 'aliasVersion' | 'noteCiphertext' | 'noteVersion' | 'photoCiphertext' | 'photoVersion'
>;

export const contactRoutes = defineRoutes((api) => {
  api.get('/contacts', ({ core, account }) => ({ contacts: listContacts(core, account.id) }));

  api.post('/contacts/:userId', ({ core, account, params, body }) => {
    const person = requireOtherUser(core, account.id, params.userId);
    const missingApproval = addContact(core, account.id, person.id, flag(body, 'imported', false));
    if (missingApproval === 'DECLINED') throw fail(403, 'PARENTAL_SPACE_RESTRICTED');
    return missingApproval ? { pendingParentalApproval: true } : {};
  });

  api.delete('/contacts/imported', ({ core, account }) => {
    const { changes } = changePresenceAudience(core, account.id, () =>
      core.db.run('DELETE FROM contacts WHERE ownerId = ? AND isImported = 1', account.id),
    );
    notifyOwner(core, account.id);
    return { removed: changes };
  });

  api.delete('/contacts/:userId', ({ core, account, params }) => {
    changePresenceAudience(core, account.id, () =>
      core.db.run('DELETE FROM contacts WHERE ownerId = ? AND userId = ?', account.id, params.userId),
    );
    notifyOwner(core, account.id);
  });

  for (const part of ['alias', 'note', 'photo'] as const) {
    api.large.patch(`/contacts/:userId/${part}`, ({ core, account, params, body }) => {
      const [ciphertext, version] = [`${part}Ciphertext`, `${part}Version`];
      const updatedFields = core.db.one<object>(
        `UPDATE contacts SET ${ciphertext} = ?, ${version} = ${version} + 1 WHERE ownerId = ? AND userId = ?
          RETURNING ${ciphertext}, ${version}`,
        optionalText(body, ciphertext, { max: MAX_ENCRYPTED_LENGTH[part] }),
        account.id,
        params.userId,
      );
      if (!updatedFields) throw fail(404, 'no such contact');
      notifyOwner(core, account.id);
      return updatedFields;
    });
  }

  api.get('/contacts/phonebook', ({ core, account }) => ({
    entries: core.db.all<object>(
      'SELECT phone, nameCiphertext FROM phonebook_entries WHERE ownerId = ? ORDER BY position',
      account.id,
    ),
  }));

  api.large.put('/contacts/phonebook', ({ core, account, body }) => {
    const entries = records(body, 'entries', 50_000).map((entry) => ({
      phone: text(entry, 'phone', { max: 100 }),
      nameCiphertext: text(entry, 'nameCiphertext', { min: 0, max: 5000 }),
    }));
    // An empty list deletes the copy only if the client explicitly requests it.
    if (!flag(body, 'allowEmpty', false) && entries.length === 0) return;
    core.db.transaction(() => {
      core.db.run('DELETE FROM phonebook_entries WHERE ownerId = ?', account.id);
      for (const [position, { phone, nameCiphertext }] of entries.entries()) {
        core.db.run(
          'INSERT INTO phonebook_entries (ownerId, position, phone, nameCiphertext) VALUES (?, ?, ?, ?)',
          account.id,
          position,
          phone,
          nameCiphertext,
        );
      }
    });
  });

  api.get('/blocks', ({ core, account }) => {
    const blocked = core.db.all<{ blockedId: string }>(
      'SELECT blockedId FROM blocks WHERE userId = ? ORDER BY number DESC',
      account.id,
    );
    const ids = blocked.map(({ blockedId }) => blockedId);
    const people = summarizePeople(core, account.id, ids);
    return { users: ids.map((id) => people.get(id)) };
  });

  api.post('/blocks/:userId', ({ core, account, params }) => {
    const { id } = requireOtherUser(core, account.id, params.userId);
    changePresenceAudience(core, account.id, () =>
      core.db.run('INSERT OR IGNORE INTO blocks (userId, blockedId) VALUES (?, ?)', account.id, id),
    );
    notifyOwner(core, account.id);
  });

  api.delete('/blocks/:userId', ({ core, account, params }) => {
    changePresenceAudience(core, account.id, () =>
      core.db.run('DELETE FROM blocks WHERE userId = ? AND blockedId = ?', account.id, params.userId),
    );
    notifyOwner(core, account.id);
  });

  api.post('/reports', ({ core, account, body }) => {
    const details = {
      targetUserId: optionalText(body, 'targetUserId', { max: 100 }),
      conversationId: optionalText(body, 'conversationId', { max: 100 }),
      messageId: optionalText(body, 'messageId', { max: 100 }),
      messageExcerpt: optionalText(body, 'messageExcerpt', { max: 10_000 }),
      comment: optionalText(body, 'comment', { max: 10_000 }),
    };
    const { conversationId, messageId } = details;
    if (messageId) requireMessageAccess(core, { id: conversationId ?? '', messageId }, account.id);
    core.db.run(
      'INSERT INTO reports (id, reporterId, reason, details, createdAt) VALUES (?, ?, ?, ?, ?)',
      randomUUID(),
      account.id,
      text(body, 'reason', { pattern: REASON_PATTERN }),
      JSON.stringify(details),
      core.clock.iso(),
    );
  });
});

/** Returns the status of the approval that a child's guardians still have to give, if any. */
export function addContact(core: Core, ownerId: string, userId: string, isImported: boolean) {
  const isContact = core.db.one('SELECT 1 FROM contacts WHERE ownerId = ? AND userId = ?', ownerId, userId);
  const missingApproval = isContact ? undefined : requestContactApproval(core, ownerId, userId, isImported);
  if (missingApproval) return missingApproval;
  // Adding an imported contact by hand makes it a regular one.
  changePresenceAudience(core, ownerId, () =>
    core.db.run(
      `INSERT INTO contacts (ownerId, userId, isImported) VALUES (?, ?, ?)
         ON CONFLICT (ownerId, userId) DO UPDATE SET isImported = min(isImported, excluded.isImported)`,
      ownerId,
      userId,
      isImported,
    ),
  );
  notifyOwner(core, ownerId);
}

/** Makes the owner's devices reload the lists. */
const notifyOwner = (core: Core, ownerId: string) =>
  core.events.sendToAccount(ownerId, 'contacts.changed', {});

/** Returns contacts in the order of the database on devices, so that none moves when the response arrives. */
function listContacts(core: Core, ownerId: string): Contact[] {
  const rows = core.db.all<EncryptedFields & { userId: string }>(
    `SELECT userId, aliasCiphertext, aliasVersion, noteCiphertext, noteVersion, photoCiphertext, photoVersion
       FROM contacts JOIN accounts ON accounts.id = userId WHERE ownerId = ? ORDER BY username COLLATE NOCASE`,
    ownerId,
  );
  const ids = rows.map(({ userId }) => userId);
  const summaries = summarizePeople(core, ownerId, ids);
  const people = new Map(readPeople(core, ownerId, ids).map((person) => [person.id, person]));
  return rows.map(({ userId, ...encryptedFields }) => {
    const person = people.get(userId)!;
    const isPhoneVisible = person.phone !== null && isAllowedByPrivacy(person, ownerId, 'phone');
    return {
      ...summaries.get(userId)!,
      ...(isPhoneVisible ? { phone: `+${person.phone}`, phoneVerified: person.phoneVerified === 1 } : {}),
      ...encryptedFields,
    };
  });
}

function requireOtherUser(core: Core, ownId: string, userId: string) {
  if (userId === ownId) throw fail(400, 'this is your own account');
  const person = findAccount(core, userId);
  if (!person) throw fail(404, 'no such person');
  return person;
}
