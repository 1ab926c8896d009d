import { getThisDeviceId, revokeSessionInBackground, revokeThisDeviceSession } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import { deleteStoredPasswordKey, forgetPasswordKey } from '@/crypto/password-keys';
import { createCrossTabChannel } from '@/platform/cross-tab-channel';
import { clearNotifications, unregisterPushToken } from '@/session/notifications';
import { disconnectPresenceSocket } from '@/session/realtime';
import { clearCachedUser, clearTokens, getAccessToken, setSigningOut } from '@/session/secure-vault';
import { getLocalDeviceState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { clearLateSignOut, recordLateSignOut } from './device';
import { publishSession } from './state';
import { createSessionCheck, markSessionChange, withSessionLock } from './stored-session';

const log = createDevLogger('auth-store');

/** How long a sign-out waits for the server. */
const SIGN_OUT_TIMEOUT_MS = 3000;
/** How long it then waits for the local database. */
const DATABASE_TIMEOUT_MS = 500;

const endingListeners = createListeners<[isInitiatingTab: boolean]>();
const endingChannel = createCrossTabChannel<null>('session-ending');
endingChannel.listen(() => endingListeners.emit(/* isInitiatingTab */ false));

/**
 * Listeners run immediately, in all tabs, when a session is about to end for any reason. `isInitiatingTab` is
 * true only in the tab that ends it. The others may have been asleep, and run their listeners after the next
 * user has signed in.
 */
export const onSessionEnding = endingListeners.on;

function notifySessionEnding() {
  endingChannel.send(null); // first: a call in another tab needs the channel, which closes with the session
  void clearNotifications();
  endingListeners.emit(/* isInitiatingTab */ true);
}

export async function logout() {
  const isSameSession = createSessionCheck();
  await setSigningOut(true).catch((error) => log('recording the sign-out failed', { error: String(error) }));
  await signOutOnServer();
  await withSessionLock(async () => {
    if (isSameSession()) await endSession();
  });
}

/**
 * Ends calls, messages and push notifications first, then the session itself. Never rejects, and does not
 * wait for a dead connection.
 */
export async function signOutOnServer() {
  notifySessionEnding();
  disconnectPresenceSocket();
  const isSameSession = createSessionCheck();
  const abortController = new AbortController();
  const { signal } = abortController;
  // The request that ends the session was sent, and may arrive even if it is aborted here.
  let wasRequestSent = false;
  const notifyServer = async () => {
    await unregisterPushes(signal);
    if (!isSameSession() || signal.aborted) return;
    wasRequestSent = true;
    await revokeSession(signal);
  };
  const isServerNotified = await finishesWithin(SIGN_OUT_TIMEOUT_MS, notifyServer());
  // A late response would clear the device of the next user.
  abortController.abort();
  if (!isServerNotified)
    await finishesWithin(DATABASE_TIMEOUT_MS, notifyServerLate(isSameSession, wasRequestSent));
}

async function finishesWithin(timeoutMs: number, promise: Promise<void>): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<false>((resolve) => {
    timer = setTimeout(resolve, timeoutMs, false);
  });
  const isDone = await Promise.race([promise.then(() => true), timeout]);
  clearTimeout(timer);
  return isDone;
}

/** On a slow connection, notifies the server after the device has signed out. Never rejects. */
async function notifyServerLate(isSameSession: () => boolean, wasRequestSent: boolean) {
  const logStillSignedIn = (error: unknown) =>
    log('the server still lists the device as signed in', { error: String(error) });
  try {
    const [deviceId, accessToken] = await Promise.all([getThisDeviceId(), getAccessToken()]);
    if (!deviceId || !accessToken || !isSameSession()) return;
    // A full device cannot store the record, but the server must still be notified.
    await recordLateSignOut(deviceId).catch((error) =>
      log('recording the late sign-out failed', { error: String(error) }),
    );
    revokeSessionInBackground(deviceId, accessToken)
      .catch((error) => {
        logStillSignedIn(error);
        // A request that lost its connection will not arrive. One that timed out may still arrive, or be in
        // progress on the server.
        if (!wasRequestSent && error instanceof TypeError) return clearLateSignOut(deviceId);
      })
      .catch(logStillSignedIn);
  } catch (error) {
    logStillSignedIn(error);
  }
}

async function unregisterPushes(signal: AbortSignal) {
  try {
    const device = await getLocalDeviceState();
    if (device) await unregisterPushToken(device.deviceId, signal);
  } catch (error) {
    log('unregistering the push token failed', { error: String(error) });
  }
}

async function revokeSession(signal: AbortSignal) {
  try {
    await revokeThisDeviceSession(signal);
  } catch (error) {
    // Offline, the user is still signed out on this device.
    log('ending the device session failed', { error: String(error) });
  }
}

/** Call inside `withSessionLock`. Leaves none of the user's data in memory for the next one. */
export async function endSession() {
  forgetPasswordKey();
  await clearSession();
}

/** Call inside `withSessionLock`. Keeps the password key, which may belong to the user now signing in. */
export async function clearSession() {
  markSessionChange();
  await clearNotifications(); // a reply typed into an old notification would be sent by the next user
  void deleteStoredPasswordKey();
  try {
    await clearTokens();
    await clearCachedUser();
    await setSigningOut(false);
  } finally {
    publishSession(null);
    setActiveAccountScope(null);
  }
}

/** Ends a session that the server no longer accepts. Call inside `withSessionLock`. */
export async function endRejectedSession() {
  notifySessionEnding();
  disconnectPresenceSocket();
  await endSession();
}
