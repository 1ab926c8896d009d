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
 * The app may end between the two: with the new access token the server forgets the old refresh token. So new ones that
 * the device does not keep are not used either.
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
 * The picture is nearly all of it: a full device does without. Where not even the rest finds room, the former profile of
 * the same person serves, or none. The next start asks for it.
 */
export const keepProfile = (user: SessionUser) =>
  setCachedUser(user)
    .catch(() => setCachedUser({ ...user, avatar: null }))
    .catch((error) => log('the profile was not kept', { error: String(error) }));

export function rememberGreetingName(user: SessionUser) {
  const [firstWord] = getDisplayName(user).trim().split(/\s+/);
  if (firstWord) setLastKnownDisplayName(firstWord).catch(() => {}); // only greets on the sign-in screen
}
