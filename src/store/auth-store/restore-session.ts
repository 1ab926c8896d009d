import { authService } from '@/api/auth-service';
import { deleteStoredProfiles } from '@/api/profile-cache';
import { setActiveAccountScope } from '@/core/account-scope';
import { clearPersistedValues } from '@/core/reload-state';
import { ApiError } from '@/session/api-client';
import { getAccessToken, getCachedUser, getRefreshToken, isSigningOut } from '@/session/secure-vault';
import { getLocalDb } from '@/storage/local-db';
import { createDevLogger } from '@/tools/dev-logger';
import { useAppLockStore } from '../app-lock-store';
import { refreshProfile } from './profile';
import { startOnlineServices } from './sign-in';
import { endSession, signOutOnServer } from './sign-out';
import { publishSession, sessionState } from './state';
import { createSessionCheck, describeToken, saveProfile, withSessionLock } from './stored-session';
import { createTokenRefreshCheck } from './token-refresh';

const log = createDevLogger('auth-store');

export async function bootstrap() {
  try {
    await restoreSession();
  } catch (error) {
    log('the session could not be read', { error: String(error) });
    // Stored data is kept: the next start may be able to read it.
    if (sessionState.getState().status === 'bootstrapping') publishSession(null);
  }
}

/** Offline first: with a cached user, nothing waits for the network. */
async function restoreSession() {
  const [accessToken, refreshToken, cachedUser] = await Promise.all([
    getAccessToken(),
    getRefreshToken(),
    getCachedUser(),
    useAppLockStore.getState().restoreDecoyMode(), // before the first request
  ]);
  log('starting', { access: describeToken(accessToken), refresh: describeToken(refreshToken) });
  if (!accessToken) {
    clearPersistedValues();
    deleteStoredProfiles(); // the app may have closed before the sign-out did it
    publishSession(null);
    return;
  }
  const isSignOutUnfinished = await isSigningOut();
  if (isSignOutUnfinished) {
    if (cachedUser) setActiveAccountScope(cachedUser.id); // the device ID is in this user's database
    await signOutOnServer();
    return withSessionLock(endSession);
  }
  if (!cachedUser) {
    await restoreFromServer();
    return;
  }
  setActiveAccountScope(cachedUser.id);
  getLocalDb().catch(() => {}); // so that it is open when the first screen needs it
  publishSession(cachedUser);
  startOnlineServices(cachedUser);
  void refreshProfile();
}

async function restoreFromServer() {
  const isSameSession = createSessionCheck();
  const isRefreshFailure = createTokenRefreshCheck();
  try {
    const { user } = await authService.me();
    await withSessionLock(async () => {
      if (!isSameSession()) return;
      setActiveAccountScope(user.id);
      await saveProfile(user);
      publishSession(user);
    });
    if (isSameSession()) startOnlineServices(user);
  } catch (error) {
    await withSessionLock(async () => {
      if (!isSameSession()) return;
      const isRejected = error instanceof ApiError && !isRefreshFailure(error);
      // Without a response, the tokens stay for the next start. If a user is stored by now, another tab has
      // signed in.
      if (isRejected && !(await getCachedUser())) await endSession();
      else publishSession(null);
    });
  }
}

/** Restores the stored session for background work, without starting anything else. */
export async function hydrateSessionForHeadless(): Promise<boolean> {
  await useAppLockStore.getState().restoreDecoyMode();
  if (sessionState.getState().status === 'authenticated') return true;
  return withSessionLock(async () => {
    const [accessToken, user] = await Promise.all([getAccessToken(), getCachedUser()]);
    if (!accessToken || !user || (await isSigningOut())) return false;
    setActiveAccountScope(user.id);
    publishSession(user);
    return true;
  });
}
