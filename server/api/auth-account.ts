/** Changing the user's phone number and email address, and deleting the account. */
import { publishUserChange } from '../core/accounts.ts';
import { checkCode, sendCode } from '../core/email-codes.ts';
import { fail } from '../core/errors.ts';
import { text } from '../core/input.ts';
import { perServer } from '../core/memory.ts';
import { defineRoutes } from '../core/routes.ts';
import { endSessions } from '../core/tokens.ts';
import {
  assertPhoneFree,
  consumeVerificationCall,
  expectVerificationCall,
  isEmailTaken,
  readEmail,
  readPhone,
} from './auth-registration.ts';
import { type Device, removeDevice } from './devices.ts';

/** New phone numbers and email addresses that await confirmation, by account. */
const pendingPhones = perServer(() => new Map<string, string>());
const pendingEmails = perServer(() => new Map<string, string>());

export const accountRoutes = defineRoutes((api) => {
  api.post('/users/me/phone/request-call', ({ core, account, body }) => {
    const phone = readPhone(text(body, 'phone', { max: 50 }));
    if (account.phoneVerified && account.phone === phone) {
      throw fail(409, 'this number is already confirmed', { errorCode: 'PHONE_ALREADY_VERIFIED' });
    }
    assertPhoneFree(core, phone);
    const call = expectVerificationCall(core, account.id, phone);
    pendingPhones(core).set(account.id, phone);
    return call;
  });

  api.post('/users/me/phone/confirm', ({ core, account, deviceId }) => {
    const phone = pendingPhones(core).get(account.id);
    if (!phone) throw fail(400, 'no verification call');
    if (!consumeVerificationCall(core, account.id, phone)) return { confirmed: false };
    pendingPhones(core).delete(account.id);
    assertPhoneFree(core, phone);
    core.db.run('UPDATE accounts SET phone = ?, phoneVerified = 1 WHERE id = ?', phone, account.id);
    return { confirmed: true, user: publishUserChange(core, account.id, deviceId) };
  });

  api.post('/users/me/email/request-change', ({ core, account, body }) => {
    const email = readEmail(text(body, 'newEmail', { max: 320 }));
    if (email === account.email) throw fail(400, 'email_unchanged');
    if (isEmailTaken(core, email)) throw fail(409, 'this email address is already in use');
    sendCode(core, 'email_change', account.id, {
      to: email,
      kind: 'email_change',
      subject: 'Новый адрес для Kestrup',
      intro: 'Код для смены адреса:',
    });
    pendingEmails(core).set(account.id, email);
    core.mails.send({
      to: account.email,
      kind: 'email_change_notice',
      subject: 'Смена адреса в Kestrup',
      text: 'Для вашего аккаунта запрошена смена адреса электронной почты. Если это были не вы, смените пароль.',
    });
  });

  api.post('/users/me/email/confirm-change', ({ core, account, deviceId, body }) => {
    checkCode(core, 'email_change', account.id, text(body, 'code', { max: 20 }), {
      missingCodeMessage: 'no email change',
    });
    const email = pendingEmails(core).get(account.id);
    if (!email) throw fail(400, 'no email change');
    pendingEmails(core).delete(account.id);
    if (isEmailTaken(core, email)) throw fail(409, 'this email address is already in use');
    core.db.run('UPDATE accounts SET email = ? WHERE id = ?', email, account.id);
    return { user: publishUserChange(core, account.id, deviceId) };
  });

  api.post('/users/me/delete/request', ({ core, account }) => {
    sendCode(core, 'delete', account.id, {
      to: account.email,
      kind: 'delete_code',
      subject: 'Удаление аккаунта Kestrup',
      intro: 'Код для удаления аккаунта:',
    });
  });

  api.post('/users/me/delete/confirm', ({ core, account, body }) => {
    checkCode(core, 'delete', account.id, text(body, 'code', { max: 20 }));
    core.db.transaction(() => {
      core.directory.onAccountDeleted(account.id);
      // Frees the email address and phone number. The row stays for the chats that refer to it.
      core.db.run(
        `UPDATE accounts SET deletedAt = ?, email = 'deleted:' || id, phone = NULL, phoneVerified = 0,
           loginHash = NULL WHERE id = ?`,
        core.clock.iso(),
        account.id,
      );
      for (const device of core.db.all<Device>('SELECT * FROM devices WHERE userId = ?', account.id)) {
        removeDevice(core, device);
      }
      const remainingSessions = core.db.all<{ id: string }>(
        'SELECT id FROM sessions WHERE userId = ? AND endedAt IS NULL',
        account.id,
      );
      endSessions(core, remainingSessions);
    });
  });
});

/** Returns null for an empty field. A number from the profile stays unverified until the user confirms it. */
export function readProfilePhone(input: string) {
  return input.trim() === '' ? null : readPhone(input);
}
