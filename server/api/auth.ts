/** Sign-in, token refresh, changing and resetting the password. */
import { createHmac } from 'node:crypto';
import {
  type Account,
  findAccountByLogin,
  normalizeEmail,
  normalizePhone,
  toSessionUser,
} from '../core/accounts.ts';
import { rotateAllChatKeys } from '../core/chat-keys.ts';
import type { Core } from '../core/core.ts';
import { reserveCode, sendCode } from '../core/email-codes.ts';
import { fail, HttpError } from '../core/errors.ts';
import { type Fields, isRecord, optionalText, record, text } from '../core/input.ts';
import { createKdf, deriveLoginKey, generateSalt, hashLoginKey, isSameSecret } from '../core/login-key.ts';
import { perServer } from '../core/memory.ts';
import { defineRoutes } from '../core/routes.ts';
import { refreshSession, startSession } from '../core/tokens.ts';
import { consumeVerification, getVerificationState } from '../core/verifications.ts';
import { readArchive, storeArchive } from './keys-account.ts';

const LOGIN_KEY_RULE = { min: 44, max: 44, pattern: /^[A-Za-z0-9+/]{43}=$/ };
const PASSWORD_RULE = { min: 1, max: 1000 };

const MAX_FAILURES = 10;
const FAILURE_WAIT_MS = 5 * 60_000;
/** Consecutive wrong passwords, by account and client address. */
const failures = perServer(() => new Map<string, { count: number; lastAt: number }>());

export const authRoutes = defineRoutes((api) => {
  api.post(
    '/auth/prelogin',
    ({ core, body }) => {
      const login = text(body, 'email', { max: 320 });
      const account = findAccountByLogin(core, login);
      if (account) return { kdf: account.loginHash ? createKdf(account.loginSalt) : null };
      return { kdf: createKdf(deriveFakeSalt(core, login)) };
    },
    { noToken: true },
  );

  api.post(
    '/auth/login',
    async ({ core, body, ip }) => {
      const login = text(body, 'email', { max: 320 });
      const account = findAccountByLogin(core, login);
      const failureKey = `${account?.id ?? normalizeLogin(login)}|${ip}`;
      assertNotLockedOut(core, failureKey);
      // Counted before the slow check, so that parallel guesses cannot bypass the limit.
      const count = (failures(core).get(failureKey)?.count ?? 0) + 1;
      failures(core).set(failureKey, { count, lastAt: core.clock.now() });
      if (!(await isPasswordCorrect(account, body, 'loginKey', 'password')) || !account) {
        throw fail(401, 'wrong login or password');
      }
      failures(core).delete(failureKey);
      if (account.bannedAt) throw fail(403, 'account banned', { errorCode: 'ACCOUNT_BANNED' });
      return startSession(core, account);
    },
    { noToken: true },
  );

  api.post(
    '/auth/refresh',
    ({ core, body }) => {
      const deviceId = optionalText(body, 'deviceId', { max: 100 }) ?? undefined;
      const refreshToken = body.refreshToken;
      if (typeof refreshToken !== 'string') throw fail(401, 'refresh token missing');
      return refreshSession(core, refreshToken, deviceId);
    },
    { noToken: true },
  );

  api.get('/auth/me', ({ core, account }) => ({ user: toSessionUser(core, account) }));

  api.post('/auth/change-password', async ({ core, account, body }) => {
    if (!(await isPasswordCorrect(account, body, 'currentLoginKey', 'currentPassword'))) {
      throw fail(400, 'current password wrong');
    }
    const newPassword = await readNewPassword(body);
    const archive = isRecord(body.newArchive) ? readArchive(body.newArchive) : null;
    core.db.transaction(() => {
      storePassword(core, account.id, newPassword);
      // The archive of the old password can no longer be decrypted; a stale one would pass for a good backup.
      storeArchive(core, account.id, archive);
    });
  });

  api.post(
    '/auth/password/request-reset',
    ({ core, body, ip }) => {
      const email = normalizeEmail(text(body, 'email', { max: 320 }));
      if (!findAccountByLogin(core, email)) {
        reserveCode(core, 'reset', email, ip);
        return;
      }
      const subject = 'Сброс пароля Kestrup';
      const intro = 'Код для сброса пароля:';
      sendCode(core, 'reset', email, { to: email, kind: 'reset_code', subject, intro }, ip);
    },
    { noToken: true },
  );

  api.post(
    '/auth/password/reset',
    async ({ core, body, ip }) => {
      const email = normalizeEmail(text(body, 'email', { max: 320 }));
      if (getVerificationState(core, 'reset_email', email, ip) !== 'valid')
        throw fail(400, 'code not confirmed');
      const newPassword = await readNewPassword(body);
      const account = findAccountByLogin(core, email);
      if (!account) throw fail(404, 'no such account');
      // Deriving the key took a moment. Of two concurrent requests only one may use the verification.
      if (getVerificationState(core, 'reset_email', email, ip) !== 'valid')
        throw fail(400, 'code not confirmed');
      consumeVerification(core, 'reset_email', email, ip);
      core.db.transaction(() => {
        storePassword(core, account.id, newPassword);
        storeArchive(core, account.id, null);
        // A new device cannot restore the current keys. Without new ones, it could not write at first.
        rotateAllChatKeys(core, account.id);
      });
      failures(core).delete(`${account.id}|${ip}`); // they were guesses at the old password
    },
    { noToken: true },
  );
});

export interface PasswordHash {
  loginSalt: string;
  loginHash: string;
}

/** Reads {`newLoginKey`, `newKdf`} or {`newPassword`}; registration uses the same fields without "new". */
export async function readNewPassword(
  body: Fields,
  fieldNames = { loginKey: 'newLoginKey', kdf: 'newKdf', password: 'newPassword' },
): Promise<PasswordHash> {
  if (body[fieldNames.loginKey] !== undefined) {
    return {
      loginSalt: readKdfSalt(record(body, fieldNames.kdf)),
      loginHash: hashLoginKey(text(body, fieldNames.loginKey, LOGIN_KEY_RULE)),
    };
  }
  return createPasswordHash(text(body, fieldNames.password, { min: 8, max: 1000 }));
}

export async function createPasswordHash(password: string): Promise<PasswordHash> {
  const loginSalt = generateSalt();
  return { loginSalt, loginHash: hashLoginKey(await deriveLoginKey(password, loginSalt)) };
}

/** Clients must use the server's parameters for the derivation; only the salt is their own. */
function readKdfSalt(kdf: Fields) {
  const salt = text(kdf, 'salt', { pattern: /^[A-Za-z0-9+/]{22}==$/ });
  for (const [name, value] of Object.entries(createKdf(salt))) {
    if (kdf[name] !== value) throw fail(400, `unsupported key derivation: ${name}`);
  }
  return salt;
}

function storePassword(core: Core, userId: string, { loginSalt, loginHash }: PasswordHash) {
  core.db.run('UPDATE accounts SET loginSalt = ?, loginHash = ? WHERE id = ?', loginSalt, loginHash, userId);
}

/** A password takes precedence over a login key: clients only send both to give an account its first key. */
async function isPasswordCorrect(
  account: Account | undefined,
  body: Fields,
  loginKeyField: string,
  passwordField: string,
) {
  let loginKey: string;
  if (body[loginKeyField] !== undefined && body[passwordField] === undefined) {
    loginKey = text(body, loginKeyField, { max: 100 });
  } else {
    const password = text(body, passwordField, PASSWORD_RULE);
    // Takes the same time for an unknown account as for a known one.
    loginKey = await deriveLoginKey(password, account?.loginSalt ?? generateSalt());
  }
  return !!account?.loginHash && isSameSecret(hashLoginKey(loginKey), account.loginHash);
}

function assertNotLockedOut(core: Core, failureKey: string) {
  const failure = failures(core).get(failureKey);
  if (!failure) return;
  const waitMs = failure.lastAt + FAILURE_WAIT_MS - core.clock.now();
  if (waitMs <= 0) failures(core).delete(failureKey);
  else if (failure.count >= MAX_FAILURES) {
    throw new HttpError(429, 'too many failed sign-ins', { retryAfterSeconds: Math.ceil(waitMs / 1000) });
  }
}

function normalizeLogin(login: string) {
  return login.includes('@') ? normalizeEmail(login) : normalizePhone(login);
}

/** Always returns the same salt for a login, so that it does not reveal which accounts exist. */
function deriveFakeSalt(core: Core, login: string) {
  const digest = createHmac('sha256', core.secrets.unknownAccounts).update(normalizeLogin(login)).digest();
  return digest.subarray(0, 16).toString('base64');
}
