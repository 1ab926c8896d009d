import { getActiveAccountScope } from '@/core/account-scope';
import { onAppStateChange, reloadPage } from '@/platform/app-state';
import { onSecureItemChange } from '@/platform/secure-store';
import { setUnauthorizedHandler } from '@/session/api-client';
import { getAccessToken, getCachedUser, isSigningOut, SecureVaultKeys } from '@/session/secure-vault';
import { onEventOrReconnect } from '@/session/server-events';
import { useThemeStore } from '../theme-store';
import { clearUnsavedWork } from '../unsaved-work';
import { refreshProfile } from './profile';
import { sessionState } from './state';
import { markSessionChange, withSessionLock } from './stored-session';
import { tryToRefreshTokens } from './token-refresh';

const SESSION_ENTRIES: string[] = [
  SecureVaultKeys.accessToken,
  SecureVaultKeys.cachedUser,
  SecureVaultKeys.leaving,
];

/**
 * Connects the session to requests, other tabs, other devices and the settings. Called once, for the life of
 * the process.
 */
export function wireSession(): void {
  setUnauthorizedHandler(tryToRefreshTokens);
  onSecureItemChange((name) => {
    if (SESSION_ENTRIES.includes(name)) void reloadIfUserChanged();
  });
  onEventOrReconnect('profile.changed', refreshProfileIfSignedIn);
  onAppStateChange((state) => {
    if (state === 'active') refreshProfileIfSignedIn();
  });
  // Whether the chat list shows suggestions is a profile setting. The theme store has a copy.
  sessionState.subscribe(({ user }) => {
    const { discoverEnabled, setSwitch } = useThemeStore.getState();
    if (typeof user?.discoverEnabled === 'boolean' && user.discoverEnabled !== discoverEnabled) {
      setSwitch('discoverEnabled', user.discoverEnabled);
    }
  });
}

/** Reloads this tab after a sign-in or sign-out in another one. */
const reloadIfUserChanged = () =>
  withSessionLock(async () => {
    const [accessToken, user, hasSignedOut] = await Promise.all([
      getAccessToken(),
      getCachedUser(),
      isSigningOut(),
    ]);
    const userId = accessToken && !hasSignedOut ? (user?.id ?? null) : null;
    if (userId === getActiveAccountScope()) return;
    markSessionChange(); // work still running here must not touch the entries of the other session
    clearUnsavedWork(); // it belonged to the previous user, and no one else should be asked about it
    reloadPage();
  });

/** Another device may have changed the profile. */
function refreshProfileIfSignedIn() {
  if (sessionState.getState().status === 'authenticated') void refreshProfile();
}
