import { getActiveAccountScope } from '@/core/account-scope';
import { getDisplayName } from '@/model/people';
import type { AuthResponse, SessionUser } from '@/model/types/session';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import {
  getCachedUser,
  setAccessToken,
  setCachedUser,
  setLastKnownDisplayName,
  setRefreshToken,
} from '@/session/secure-vault';
import { createDevLogger } from '@/tools/dev-logger';

/* What the device keeps of the session, for all tabs of a browser. */

const log = createDevLogger('auth-store');

let currentSession = {};

/** A session begins or ends: work that started under the former one is dropped. */
export function changeSession() {
  currentSession = {};
}

/** The answer tells later whether the session is still the same. */
export function sessionWatch(): () => boolean {
  const begunUnder = currentSession;
  return () => currentSession === begunUnder;
}

let lastEntriesTask: Promise<unknown> = Promise.resolve();

/**
 * Tokens, cached person and published state change together: one task at a time, in all tabs.
 * Not to be nested.
 */
export function withSessionEntries<T>(task: () => Promise<T>): Promise<T> {
  const run = lastEntriesTask.then(() => withCrossTabLock('session-entries', task));
  lastEntriesTask = run.catch(() => {});
  return run;
}

/** False when somebody else has signed in, in another tab. */
export const isVaultOfThisPerson = async () => (await getCachedUser())?.id === getActiveAccountScope();

/**
 * The refresh token first, as the app may end between the two: once the server sees the new access token, it forgets the
 * old refresh token. So new tokens that could not be stored are not used either.
 */
export async function storeTokens({ accessToken, refreshToken }: AuthResponse) {
  await setRefreshToken(refreshToken);
  await setAccessToken(accessToken);
  log('tokens stored', { access: describeToken(accessToken), refresh: describeToken(refreshToken) });
}

export function describeToken(token: string | null) {
  return token ? `${token.slice(0, 8)}…(${token.length} chars)` : 'none';
}

/**
 * A full device keeps the profile without its picture, which is nearly all of it. If even that finds no room, it stays
 * as it was stored before, or is missing: the next start asks the server.
 */
export const keepProfile = (user: SessionUser) =>
  setCachedUser(user)
    .catch(() => setCachedUser({ ...user, avatar: null }))
    .catch((error) => log('the profile was not kept', { error: String(error) }));

export function rememberGreetingName(user: SessionUser) {
  const [firstWord] = getDisplayName(user).trim().split(/\s+/);
  if (firstWord) setLastKnownDisplayName(firstWord).catch(() => {}); // only greets on the sign-in screen
}
