import { authService } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import { withCrossTabLock } from '@/platform/cross-tab-lock';
import { ApiError, isTransientNetworkError } from '@/session/api-client';
import { reconnectPresenceSocket } from '@/session/realtime';
import { getAccessToken, getRefreshToken, isSigningOut } from '@/session/secure-vault';
import { clearLocalDeviceState, getLocalDeviceState } from '@/storage/device-state';
import { notifyIfDeviceFull } from '@/storage/full-device';
import { createDevLogger } from '@/tools/dev-logger';
import { endRejectedSession } from './sign-out';
import { publishSession } from './state';
import {
  isVaultOfCurrentUser,
  isVaultOfOtherUser,
  saveGreetingName,
  saveProfile,
  storeTokens,
  withSessionLock,
} from './stored-session';

const log = createDevLogger('auth-store');

/** How many token refreshes have failed for a temporary reason. */
let transientFailures = 0;

/**
 * Returns a function that reports whether a 401 only means that the token could not be refreshed just then.
 * Such an error does not end the session.
 */
export function createTokenRefreshCheck(): (error: ApiError) => boolean {
  const initialFailures = transientFailures;
  return ({ status }) => status === 401 && transientFailures !== initialFailures;
}

/** Used by `apiClient`. Resolves to true when there are new tokens. */
export const tryToRefreshTokens = (rejectedToken: string | null): Promise<boolean> =>
  refreshTokens(rejectedToken).catch((error) => {
    log('refreshing the tokens failed', { error: String(error) });
    notifyIfDeviceFull(error);
    if (isTransientNetworkError(error)) transientFailures++;
    return false;
  });

async function refreshTokens(rejectedToken: string | null): Promise<boolean> {
  const initialToken = await getRefreshToken();
  if (!initialToken) return false;
  // Tabs share the tokens, and the server accepts each refresh token only once.
  return withCrossTabLock('token-refresh', async () => {
    const refreshToken = await getRefreshToken();
    if (!refreshToken) return false;
    const isAlreadyRefreshed =
      refreshToken !== initialToken || (rejectedToken !== null && rejectedToken !== (await getAccessToken()));
    if (isAlreadyRefreshed) {
      // Refreshed by an earlier request or another tab, in which another user may have signed in.
      return withSessionLock(isVaultOfCurrentUser);
    }
    // A tab that was asleep still has the previous user's access token.
    if (await withSessionLock(isVaultOfOtherUser)) return false;
    try {
      const device = await getLocalDeviceState();
      const deviceId = device?.deviceId;
      const response = await authService.refresh({ refreshToken, ...(deviceId ? { deviceId } : {}) });
      return await withSessionLock(async () => {
        if ((await getRefreshToken()) !== refreshToken) return false; // signed out in the meantime
        await storeTokens(response);
        reconnectPresenceSocket();
        setActiveAccountScope(response.user.id);
        await saveProfile(response.user);
        // A start that completes a sign-out must not show any chats.
        if (!(await isSigningOut())) publishSession(response.user);
        saveGreetingName(response.user);
        return true;
      });
    } catch (error) {
      if (!(error instanceof ApiError && error.status === 401)) throw error;
      const message = error.body?.message;
      return withSessionLock(async () => {
        // Another tab has started a session in the meantime: the request continues with that one.
        if ((await getRefreshToken()) !== refreshToken) return isVaultOfCurrentUser();
        // The device was removed: the next sign-in has to register it again.
        if (typeof message === 'string' && message.includes('Device session has ended')) {
          await clearLocalDeviceState().catch(() => {});
        }
        await endRejectedSession();
        return false;
      });
    }
  });
}
