import { authService } from '@/api/auth-service';
import { updateMyProfile } from '@/api/users-api';
import { setActiveAccountScope } from '@/core/account-scope';
import type { SessionUser } from '@/model/types/session';
import { ApiError } from '@/session/api-client';
import { createDevLogger } from '@/tools/dev-logger';
import { isDeepEqual } from '@/tools/is-deep-equal';
import { endRejectedSession } from './sign-out';
import { publishSession, sessionState } from './state';
import {
  createSessionCheck,
  isVaultOfCurrentUser,
  saveGreetingName,
  saveProfile,
  withSessionLock,
} from './stored-session';
import { createTokenRefreshCheck } from './token-refresh';

const log = createDevLogger('auth-store');

/** Fetches the user's profile, which another device may have changed. Ends a session the server rejects. */
export async function refreshProfile() {
  const isSameSession = createSessionCheck();
  const isRefreshFailure = createTokenRefreshCheck();
  const userBefore = sessionState.getState().user;
  try {
    const { user } = await authService.me();
    await withSessionLock(async () => {
      const { user: currentUser } = sessionState.getState();
      if (!isSameSession() || isDeepEqual(user, currentUser)) return;
      // Changed in the meantime, here or by another response. Only the server knows which is newer.
      if (currentUser !== userBefore) return void refreshProfile();
      setActiveAccountScope(user.id);
      saveGreetingName(user);
      await saveProfile(user);
      publishSession(user);
    });
  } catch (error) {
    if (!(error instanceof ApiError)) return;
    if (![401, 403].includes(error.status) || isRefreshFailure(error)) return;
    await withSessionLock(async () => {
      if (isSameSession() && (await isVaultOfCurrentUser())) await endRejectedSession();
    }).catch((failure) => log('ending the session failed', { error: String(failure) }));
  }
}

/** Publishes and stores the user that the server returns for a change; null means no change. */
async function applyUpdatedUser(response: Promise<SessionUser | null>) {
  const isSameSession = createSessionCheck();
  const user = await response;
  if (!user) return;
  await withSessionLock(async () => {
    if (!isSameSession()) return;
    await saveProfile(user);
    sessionState.setState({ user });
  });
}

const updateProfile = (patch: Parameters<typeof updateMyProfile>[0]) =>
  applyUpdatedUser(updateMyProfile(patch));

export const updateNickname = (username: string) => updateProfile({ username: username.trim() });

export async function updateDisplayName(displayName: string) {
  await updateProfile({ displayName: displayName.trim() });
  const { user } = sessionState.getState();
  if (user) saveGreetingName(user);
}

export const updateAvatar = (avatar: string | null) => updateProfile({ avatar });
export const updateBio = (bio: string) => updateProfile({ bio: bio.trim() });
export const updateBirthday = (birthday: string) => updateProfile({ birthday: birthday.trim() });
export const updatePhone = (phone: string) => updateProfile({ phone: phone.trim() });

export const updateDiscover = (discoverEnabled: boolean) =>
  applyUpdatedUser(
    updateMyProfile({ discoverEnabled }).then((user) => ({
      ...user,
      // A server that does not return the setting has still saved it.
      discoverEnabled: user.discoverEnabled ?? discoverEnabled,
    })),
  );

export const confirmEmailChange = (code: string) =>
  applyUpdatedUser(authService.confirmEmailChange(code).then(({ user }) => user));

/** Returns whether the phone call has confirmed the number. */
export async function confirmPhone(): Promise<boolean> {
  const response = authService.confirmMyPhone();
  await applyUpdatedUser(response);
  return (await response) !== null;
}

export const changePassword = (currentPassword: string, newPassword: string) =>
  authService.changePassword({ currentPassword, newPassword }, sessionState.getState().user?.email);
