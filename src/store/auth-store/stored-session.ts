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

/* The session data stored on the device, shared by all tabs of a browser. */

const log = createDevLogger('auth-store');

let currentSession = {};

/** Marks the start or end of a session: work started under the previous one is dropped. */
export function markSessionChange() {
  currentSession = {};
}

/** Returns a function that reports whether the session is still the same. */
export function createSessionCheck(): () => boolean {
  const initialSession = currentSession;
  return () => currentSession === initialSession;
}

let lastTask: Promise<unknown> = Promise.resolve();

/** Changes tokens, cached user and published state together, one task at a time in all tabs. Do not nest. */
export function withSessionLock<T>(task: () => Promise<T>): Promise<T> {
  const run = lastTask.then(() => withCrossTabLock('session-entries', task));
  lastTask = run.catch(() => {});
  return run;
}

/** Returns false if another user has signed in from another tab. */
export const isVaultOfCurrentUser = async () => (await getCachedUser())?.id === getActiveAccountScope();

/** Returns false if that is not certain, because no profile is stored or no one is signed in yet. */
export async function isVaultOfOtherUser(): Promise<boolean> {
  const scope = getActiveAccountScope();
  const user = await getCachedUser();
  return scope !== null && user !== null && user.id !== scope;
}

/**
 * Stores the refresh token first, as the app may close between the two writes: once the server sees the new
 * access token, it forgets the old refresh token. For the same reason, new tokens that could not be stored
 * are not used.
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
 * On a full device, stores the profile without its avatar, which is most of its size. If even that fails, the
 * previously stored profile stays, if any: the next start fetches it from the server.
 */
export const saveProfile = (user: SessionUser) =>
  setCachedUser(user)
    .catch(() => setCachedUser({ ...user, avatar: null }))
    .catch((error) => log('storing the profile failed', { error: String(error) }));

export function saveGreetingName(user: SessionUser) {
  const [firstWord] = getDisplayName(user).trim().split(/\s+/);
  // Only for the greeting on the sign-in screen.
  if (firstWord) setLastKnownDisplayName(firstWord).catch(() => {});
}
