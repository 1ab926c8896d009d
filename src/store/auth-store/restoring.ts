import { authService } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import { dropLeftValues } from '@/core/notes';
import { ApiError } from '@/session/api-client';
import { getAccessToken, getCachedUser, getRefreshToken, isLeaving } from '@/session/secure-vault';
import { getLocalDb } from '@/storage/local-db';
import { createDevLogger } from '@/tools/dev-logger';
import { useAppLockStore } from '../app-lock-store';
import { goOnline } from './beginning';
import { endSession, leaveServer } from './ending';
import { describeToken, keepProfile, sessionWatch, withSessionEntries } from './entries';
import { refreshProfile } from './profile';
import { watchRenewals } from './renewing';
import { publish, sessionState } from './state';

const log = createDevLogger('auth-store');

export async function bootstrap() {
  try {
    await restoreSession();
  } catch (error) {
    log('the session could not be read', { error: String(error) });
    // Stored data is kept: the next start may be able to read it.
    if (sessionState.getState().status === 'bootstrapping') publish(null);
  }
}

/** Offline first: with a cached user, nothing waits for the network. */
async function restoreSession() {
  const [accessToken, refreshToken, cachedUser] = await Promise.all([
    getAccessToken(),
    getRefreshToken(),
    getCachedUser(),
    useAppLockStore.getState().recallDecoyMode(), // before the first request
  ]);
  log('starting', { access: describeToken(accessToken), refresh: describeToken(refreshToken) });
  if (!accessToken) {
    dropLeftValues();
    publish(null);
    return;
  }
  if (await isLeaving()) {
    if (cachedUser) setActiveAccountScope(cachedUser.id); // the device ID is in this user's database
    await leaveServer();
    return withSessionEntries(endSession);
  }
  if (!cachedUser) {
    await restoreFromServer();
    return;
  }
  setActiveAccountScope(cachedUser.id);
  getLocalDb().catch(() => {}); // so that it is open when the first screen needs it
  publish(cachedUser);
  goOnline(cachedUser);
  void refreshProfile();
}

async function restoreFromServer() {
  const isSameSession = sessionWatch();
  const saysNothing = watchRenewals();
  try {
    const { user } = await authService.me();
    await withSessionEntries(async () => {
      if (!isSameSession()) return;
      setActiveAccountScope(user.id);
      await keepProfile(user);
      publish(user);
    });
    if (isSameSession()) goOnline(user);
  } catch (error) {
    await withSessionEntries(async () => {
      if (!isSameSession()) return;
      const isRefused = error instanceof ApiError && !saysNothing(error);
      // Without a response, the tokens stay for the next start. If a user is stored by now, another tab has
      // signed in.
      if (isRefused && !(await getCachedUser())) await endSession();
      else publish(null);
    });
  }
}

/** Restores the stored session for background work, without starting anything else. */
export async function hydrateSessionForHeadless(): Promise<boolean> {
  await useAppLockStore.getState().recallDecoyMode();
  if (sessionState.getState().status === 'authenticated') return true;
  return withSessionEntries(async () => {
    const [accessToken, user] = await Promise.all([getAccessToken(), getCachedUser()]);
    if (!accessToken || !user || (await isLeaving())) return false;
    setActiveAccountScope(user.id);
    publish(user);
    return true;
  });
}
