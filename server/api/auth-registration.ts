/** Registration: verifies an email address and a phone number, then creates the account. */
import {
  createAccount,
  isUsernameFree,
  type NewAccount,
  normalizeEmail,
  normalizePhone,
  USERNAME_PATTERN,
} from '../core/accounts.ts';
import { getAge, isDate } from '../core/birthday.ts';
import type { Core } from '../core/core.ts';
import { checkCode, listSentPurposes, sendCode } from '../core/email-codes.ts';
import { fail } from '../core/errors.ts';
import { type Fields, nameText, optionalText, text } from '../core/input.ts';
import { defineRoutes } from '../core/routes.ts';
import { startSession } from '../core/tokens.ts';
import { consumeVerification, getVerificationState, saveVerification } from '../core/verifications.ts';
import { readNewPassword } from './auth.ts';

const EMAIL_PATTERN = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;
const CALL_COOLDOWN_SECONDS = 120;
const REGISTRATION_MINUTES = 60;
const RESET_MINUTES = 10;
const MIN_AGE = 14;
const MAX_AGE = 150;

export const registrationRoutes = defineRoutes((api) => {
  api.post(
    '/auth/email/request-verification',
    ({ core, body, ip }) => {
      const email = readEmail(text(body, 'email', { max: 320 }));
      const subject = 'Код подтверждения Kestrup';
      const intro = 'Код для подтверждения адреса:';
      sendCode(core, 'registration', email, { to: email, kind: 'email_code', subject, intro }, ip);
    },
    { noToken: true },
  );

  api.post(
    '/auth/email/verify',
    ({ core, body, ip }) => {
      const email = readEmail(text(body, 'email', { max: 320 }));
      const code = text(body, 'code', { max: 20 });
      // Both codes can be pending for one address, and each is valid only for its purpose. If neither
      // matches, the error refers to the latest.
      const purposes = listSentPurposes(core, ['reset', 'registration'], email);
      const matchingPurpose = purposes.find((purpose, index) => {
        try {
          checkCode(core, purpose, email, code, { ip });
          return true;
        } catch (error) {
          if (index === purposes.length - 1) throw error;
          return false;
        }
      });
      if (!matchingPurpose) throw fail(400, 'no verification code');
      if (matchingPurpose === 'reset') saveVerification(core, 'reset_email', email, ip, RESET_MINUTES);
      else saveVerification(core, 'registration_email', email, ip, REGISTRATION_MINUTES);
      return { email };
    },
    { noToken: true },
  );

  api.post(
    '/auth/phone/request-call',
    ({ core, body, ip }) => {
      const phone = readPhone(text(body, 'phone', { max: 50 }));
      assertPhoneFree(core, phone);
      return expectVerificationCall(core, ip, phone);
    },
    { noToken: true },
  );

  api.post(
    '/auth/phone/verify',
    ({ core, body, ip }) => {
      const phone = readPhone(text(body, 'phone', { max: 50 }));
      if (getVerificationState(core, 'phone', phone, ip) === 'valid') return { confirmed: true };
      if (!consumeVerificationCall(core, ip, phone)) return { confirmed: false };
      saveVerification(core, 'phone', phone, ip, REGISTRATION_MINUTES);
      return { confirmed: true };
    },
    { noToken: true },
  );

  api.post(
    '/auth/activate-invite',
    async ({ core, body, ip }) => {
      const person = readNewPerson(core, body, ip);
      if (getAge(core.clock.iso(), person.birthday) < MIN_AGE) throw fail(400, 'birthday_min_age');
      if (body.password !== undefined && body.password !== body.passwordConfirmation) {
        throw fail(400, 'passwordConfirmation');
      }
      const bio = optionalText(body, 'bio', { max: 1000 }) || null;
      const password = await readNewPassword(body, {
        loginKey: 'loginKey',
        kdf: 'kdf',
        password: 'password',
      });
      const account = registerPerson(core, { ...person, bio, ...password }, ip);
      return startSession(core, account);
    },
    { noToken: true },
  );
});

/** Reads a new user whose email address and phone number were verified from this client address. */
export function readNewPerson(core: Core, body: Fields, ip: string) {
  const email = normalizeEmail(text(body, 'email', { max: 320 }));
  const phone = normalizePhone(text(body, 'phone', { max: 50 }));
  const username = typeof body.username === 'string' ? body.username : '';
  const birthday = typeof body.birthday === 'string' ? body.birthday : '';

  const phoneState = getVerificationState(core, 'phone', phone, ip);
  const emailState = getVerificationState(core, 'registration_email', email, ip);
  if (!isPhoneNumber(phone)) throw fail(400, 'invalid_phone');
  if (phoneState === 'none') throw fail(400, 'phone_not_verified');
  if (emailState === 'none') throw fail(400, 'email_not_verified');
  if (phoneState === 'expired' || emailState === 'expired') throw fail(400, 'confirmation expired');
  if (!birthday) throw fail(400, 'birthday_required');
  const age = isDate(birthday) ? getAge(core.clock.iso(), birthday) : null;
  if (age === null || age < 0 || age > MAX_AGE) throw fail(400, 'invalid birthday');
  if (!USERNAME_PATTERN.test(username)) throw fail(400, 'username');
  const displayName = nameText(body, 'displayName');
  return { email, phone, username, birthday, displayName };
}

/** Creates the account and uses up the verifications. */
export function registerPerson(core: Core, person: NewAccount & { phone: string }, ip: string) {
  const { email, phone, username } = person;
  if (!isUsernameFree(core, username)) throw fail(409, 'nickname_taken');
  assertPhoneFree(core, phone, 'phone_taken');
  if (isEmailTaken(core, email)) throw fail(409, 'email_taken');
  const account = createAccount(core, { ...person, phoneVerified: 1 });
  consumeVerification(core, 'phone', phone, ip);
  consumeVerification(core, 'registration_email', email, ip);
  return account;
}

export function readEmail(input: string) {
  const email = normalizeEmail(input);
  if (!EMAIL_PATTERN.test(email)) throw fail(400, 'not an email address');
  return email;
}

export function isEmailTaken(core: Core, email: string) {
  return !!core.db.one('SELECT 1 FROM accounts WHERE email = ?', email);
}

export function readPhone(input: string) {
  const phone = normalizePhone(input);
  if (!isPhoneNumber(phone)) throw fail(400, 'invalid_phone');
  return phone;
}

/** Expects a normalized number, which consists of digits. */
const isPhoneNumber = (phone: string) => phone.length >= 10 && phone.length <= 15;

/** A number belongs to the account that verified it. */
export function assertPhoneFree(core: Core, phone: string, message = 'phone number in use') {
  const owner = core.db.one(
    'SELECT 1 FROM accounts WHERE phone = ? AND phoneVerified = 1 AND deletedAt IS NULL',
    phone,
  );
  if (owner) throw fail(409, message, { errorCode: 'PHONE_TAKEN' });
}

/**
 * Returns the number that the user must call from `phone` to verify it. `requesterId` is a client address, or
 * the id of an account that changes its number.
 */
export function expectVerificationCall(core: Core, requesterId: string, phone: string) {
  const previous = core.phoneCalls.find(requesterId, phone);
  const waitMs = previous ? previous.requestedAt + CALL_COOLDOWN_SECONDS * 1000 - core.clock.now() : 0;
  if (waitMs > 0) {
    throw fail(429, 'a call was requested a moment ago', {
      errorCode: 'PHONE_CALL_COOLDOWN',
      retryAfterSeconds: Math.ceil(waitMs / 1000),
    });
  }
  const { callPhone } = core.phoneCalls.expect(requesterId, phone);
  const [, code, start, middle, end] = callPhone.match(/^7(\d{3})(\d{3})(\d{2})(\d{2})$/)!;
  return {
    callPhone,
    callPhonePretty: `+7 (${code}) ${start}-${middle}-${end}`,
    nextRetryAfterSeconds: CALL_COOLDOWN_SECONDS,
  };
}

/** Returns whether the expected call came in. Each call counts only once. */
export function consumeVerificationCall(core: Core, requesterId: string, phone: string) {
  const call = core.phoneCalls.find(requesterId, phone);
  if (!call) throw fail(400, 'no verification call');
  if (call.expiresAt <= core.clock.now()) throw fail(400, 'call expired');
  if (call.isReceived) core.phoneCalls.forget(requesterId, phone);
  return call.isReceived;
}
