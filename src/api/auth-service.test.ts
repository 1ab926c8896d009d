import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { AccountChangedError } from '@/core/current-account';
import { forgetPasswordKey, hasSessionPasswordKey, newKdf, sessionPasswordKey } from '@/crypto/password-keys';
import { authService, revokeOtherDeviceSessions, revokeThisDeviceSession } from './auth-service';

type Sent = { path: string; body: Record<string, unknown> };

const kdf = { ...newKdf(), memoryKiB: 64, iterations: 1 };
let sent: Sent[];
/** The server's response about the account's login key, and its status for all other requests. */
let prelogin: { status: number; body?: object };
let status: number;

beforeEach(() => {
  sent = [];
  prelogin = { status: 200, body: { kdf } };
  status = 200;
  vi.stubGlobal('fetch', async (url: string, { body }: RequestInit) => {
    const path = new URL(url).pathname;
    if (path === '/auth/prelogin') return Response.json(prelogin.body ?? {}, { status: prelogin.status });
    sent.push({ path, body: body ? JSON.parse(String(body)) : null });
    return Response.json({ accessToken: 'a', refreshToken: 'r', user: { id: 'anna' } }, { status });
  });
});
afterEach(() => {
  vi.unstubAllGlobals();
  forgetPasswordKey();
  setActiveAccountScope(null);
});

const email = 'anna@example.org';
const login = () => authService.login({ email, password: 'old' });
const change = () => authService.changePassword({ currentPassword: 'old', newPassword: 'new' }, email);
const reset = () => authService.resetPassword({ email, newPassword: 'new' });
const register = () =>
  authService.activateInvite({
    email,
    username: 'anna_b',
    displayName: 'Анна',
    phone: '+79001234567',
    birthday: '1990-01-31',
    password: 'new',
    passwordConfirmation: 'new',
  });

const OLD_SERVER = { status: 404 };
const NO_LOGIN_KEY = { status: 200, body: { kdf: null } };
const LOGIN_KEY = { status: 200, body: { kdf } };
const PROFILE = ['birthday', 'displayName', 'email', 'phone', 'username'];

test.each([
  ['a sign-in', 'an old server', login, OLD_SERVER, ['email', 'password']],
  ['a sign-in', 'a new login key', login, NO_LOGIN_KEY, ['email', 'kdf', 'loginKey', 'password']],
  ['a sign-in', 'a known login key', login, LOGIN_KEY, ['email', 'loginKey']],
  ['a sign-up', 'an old server', register, OLD_SERVER, [...PROFILE, 'password', 'passwordConfirmation']],
  ['a sign-up', 'a new login key', register, LOGIN_KEY, [...PROFILE, 'kdf', 'loginKey']],
  ['a password change', 'an old server', change, OLD_SERVER, ['currentPassword', 'newPassword']],
  [
    'a password change',
    'a new login key',
    change,
    NO_LOGIN_KEY,
    ['currentPassword', 'newKdf', 'newLoginKey'],
  ],
  ['a password change', 'a known login key', change, LOGIN_KEY, ['currentLoginKey', 'newKdf', 'newLoginKey']],
  ['a password reset', 'an old server', reset, OLD_SERVER, ['email', 'newPassword']],
  ['a password reset', 'a new login key', reset, LOGIN_KEY, ['email', 'newKdf', 'newLoginKey']],
])('%s with %s sends the expected fields', async (_what, _case, send, preloginResponse, fields) => {
  prelogin = preloginResponse;
  await send();
  expect(sent).toHaveLength(1);
  expect(Object.keys(sent[0]!.body).sort()).toEqual(fields.sort());
  const sentKdf = (sent[0]!.body.kdf ?? sent[0]!.body.newKdf ?? kdf) as typeof kdf;
  // An old server receives the password itself, so no keys are derived from it.
  const hasPasswordKey = sessionPasswordKey(sentKdf.salt) !== null;
  expect(hasPasswordKey).toBe(preloginResponse !== OLD_SERVER);
});

test('the password is not sent if the server does not report how to send it', async () => {
  prelogin = { status: 500 };
  for (const send of [login, register, change, reset])
    await expect(send()).rejects.toMatchObject({ status: 500 });
  expect(sent).toEqual([]);
});

test('a rejected password leaves no encryption key behind', async () => {
  status = 401;
  for (const send of [login, register, change, reset])
    await expect(send()).rejects.toMatchObject({ status: 401 });
  expect(hasSessionPasswordKey()).toBe(false);
});

test('a password that is accepted after sign-out is not remembered for the next user', async () => {
  setActiveAccountScope('anna');
  const { fetch } = globalThis;
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const address = String(request[0]);
    if (!address.includes('/auth/')) return new Response(null, { status: 404 }); // no account keys
    if (address.includes('/auth/change-password')) setActiveAccountScope(null);
    return fetch(...request);
  });
  await expect(change()).rejects.toThrow(AccountChangedError);
  expect(hasSessionPasswordKey()).toBe(false);
});

test('an unregistered device ends no sessions', async () => {
  await revokeThisDeviceSession();
  await expect(revokeOtherDeviceSessions()).rejects.toThrow('This device is not registered');
  expect(sent).toEqual([]);
});
