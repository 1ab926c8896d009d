import { authService, type RegistrationInput } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import type { AuthResponse, SessionUser } from '@/model/types/session';
import { askForLastingStorage } from '@/platform/lasting-storage';
import { connectPresenceSocket } from '@/session/realtime';
import { clearCachedUser, clearTokens, setLeaving } from '@/session/secure-vault';
import { useAppLockStore } from '../app-lock-store';
import { takeOverDevice, warmDeviceRegistration } from './device';
import { clearSession, leaveServer } from './ending';
import { changeSession, keepProfile, rememberGreetingName, storeTokens, withSessionEntries } from './entries';
import { publish, sessionState } from './state';

export const login = async (email: string, password: string) =>
  startSession(await authService.login({ email, password }));

export const activateInvite = async (input: RegistrationInput) =>
  startSession(await authService.activateInvite(input));

/** Every way of signing in ends here. */
export async function startSession(answer: AuthResponse): Promise<void> {
  const { user } = answer;
  const former = sessionState.getState().user;
  const isOtherPerson = former !== null && former.id !== user.id;
  // The sign-up page opens for signed-in people, too.
  if (isOtherPerson) await leaveServer();
  await withSessionEntries(async () => {
    // Of the former person, also of one whom the start could not read. The password key is the new one's already.
    if (isOtherPerson) await clearSession();
    else if (!former) await clearTokens();
    // Before the tokens: if the app ends in between, nobody is asked for another one's PIN, or let in without his own.
    await useAppLockStore.getState().handOver(user.id);
    await setLeaving(false);
    await clearCachedUser(); // a sign-out may have left it, and the app may end before the next one is there
    await storeTokens(answer);
    changeSession();
    setActiveAccountScope(user.id);
    await takeOverDevice(answer.refreshToken);
    await keepProfile(user);
    // Whoever proves to own the account need not know the PIN: a forgotten one would lock him out for good.
    useAppLockStore.getState().unlock();
    publish(user);
  });
  goOnline(user);
  askForLastingStorage();
}

export function goOnline(user: SessionUser) {
  rememberGreetingName(user);
  connectPresenceSocket();
  void warmDeviceRegistration();
}
