import { authService, type RegistrationInput } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import type { AuthResponse, SessionUser } from '@/model/types/session';
import { requestPersistentStorage } from '@/platform/persistent-storage';
import { connectPresenceSocket } from '@/session/realtime';
import { clearCachedUser, clearTokens, setSigningOut } from '@/session/secure-vault';
import { useAppLockStore } from '../app-lock-store';
import { reuseDeviceRegistration, warmDeviceRegistration } from './device';
import { clearSession, signOutOnServer } from './sign-out';
import { publishSession, sessionState } from './state';
import {
  markSessionChange,
  saveGreetingName,
  saveProfile,
  storeTokens,
  withSessionLock,
} from './stored-session';

export const login = async (email: string, password: string) =>
  startSession(await authService.login({ email, password }));

export const activateInvite = async (input: RegistrationInput) =>
  startSession(await authService.activateInvite(input));

/** Completes every kind of sign-in. */
export async function startSession(response: AuthResponse): Promise<void> {
  const { user } = response;
  const previousUser = sessionState.getState().user;
  const isDifferentUser = previousUser !== null && previousUser.id !== user.id;
  // The sign-up page also opens for signed-in users.
  if (isDifferentUser) await signOutOnServer();
  await withSessionLock(async () => {
    // Keeps the password key, which already belongs to the new user. Tokens may be left from a previous user
    // even if no one is signed in: the app may have failed to read the stored profile when it started.
    if (isDifferentUser) await clearSession();
    else if (!previousUser) await clearTokens();
    // Before the tokens: if the app closes in between, no one is asked for another user's PIN, or let in
    // without their own.
    await useAppLockStore.getState().switchUser(user.id);
    await setSigningOut(false);
    // An interrupted sign-out may have left the previous user's profile. It must not be found together with
    // the new tokens if the app closes before `saveProfile`.
    await clearCachedUser();
    await storeTokens(response);
    markSessionChange();
    setActiveAccountScope(user.id);
    await reuseDeviceRegistration(response.refreshToken);
    await saveProfile(user);
    // Signing in is enough proof of ownership: otherwise, a forgotten PIN would lock the user out forever.
    useAppLockStore.getState().unlock();
    publishSession(user);
  });
  startOnlineServices(user);
  requestPersistentStorage();
}

export function startOnlineServices(user: SessionUser) {
  saveGreetingName(user);
  connectPresenceSocket();
  void warmDeviceRegistration();
}
