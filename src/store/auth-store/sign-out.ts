import { getThisDeviceId, revokeInBackground, revokeThisDeviceSession } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import { deleteStoredPasswordKey, forgetPasswordKey } from '@/crypto/password-keys';
import { createCrossTabChannel } from '@/platform/cross-tab-channel';
import { clearNotifications, unregisterPushToken } from '@/session/notifications';
import { disconnectPresenceSocket } from '@/session/realtime';
import { clearCachedUser, clearTokens, getAccessToken, setLeaving } from '@/session/secure-vault';
import { getLocalDeviceState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { clearLateSignOut, recordLateSignOut } from './device';
import { publishSession } from './state';
import { createSessionCheck, markSessionChange, withSessionLock } from './stored-session';

const log = createDevLogger('auth-store');

/** How long a sign-out waits for the server. */
const LEAVING_MAX_MS = 3000;
/** How long it then waits for the local database. */
const READING_MAX_MS = 500;

const endings = createListeners<[isHere: boolean]>();
const endingsElsewhere = createCrossTabChannel<null>('session-ending');
endingsElsewhere.listen(() => endings.emit(false));

/**
 * Listeners run immediately, in all tabs, when a session is about to end for any reason. `isHere` is true in
 * only one tab: another one may have slept, and run them after the next user has signed in.
 */
export const onSessionEnding = endings.on;

function tellSessionEnding() {
  endingsElsewhere.send(null); // first: a call in another tab needs the channel, which closes with the session
  void clearNotifications();
  endings.emit(true);
}

export async function logout() {
  const isSameSession = createSessionCheck();
  await setLeaving(true).catch((error) => log('recording the sign-out failed', { error: String(error) }));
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
  tellSessionEnding();
  disconnectPresenceSocket();
  const isSameSession = createSessionCheck();
  const leaving = new AbortController();
  const { signal } = leaving;
  let hasAsked = false; // the request that ends the session was sent, and may arrive even if it is aborted here
  const tell = async () => {
    await endPushes(signal);
    if (!isSameSession() || signal.aborted) return;
    hasAsked = true;
    await endOnServer(signal);
  };
  const isTold = await isDoneWithin(LEAVING_MAX_MS, tell());
  // A late response would clear the device of the next user.
  leaving.abort();
  if (!isTold) await isDoneWithin(READING_MAX_MS, tellLate(isSameSession, hasAsked));
}

async function isDoneWithin(maxMs: number, work: Promise<void>): Promise<boolean> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isLate = new Promise<false>((resolve) => {
    timer = setTimeout(resolve, maxMs, false);
  });
  const isDone = await Promise.race([work.then(() => true), isLate]);
  clearTimeout(timer);
  return isDone;
}

/** On a slow connection, notifies the server after the device has signed out. Never rejects. */
async function tellLate(isSameSession: () => boolean, hasAsked: boolean) {
  const logStaying = (error: unknown) =>
    log('the server still lists the device as signed in', { error: String(error) });
  try {
    const [deviceId, accessToken] = await Promise.all([getThisDeviceId(), getAccessToken()]);
    if (!deviceId || !accessToken || !isSameSession()) return;
    // A full device cannot store the record, but the server must still be notified.
    await recordLateSignOut(deviceId).catch((error) =>
      log('recording the late sign-out failed', { error: String(error) }),
    );
    revokeInBackground(deviceId, accessToken)
      .catch((error) => {
        logStaying(error);
        // A request that lost its connection will not arrive. One that timed out may still arrive, or be in
        // progress on the server.
        if (!hasAsked && error instanceof TypeError) return clearLateSignOut(deviceId);
      })
      .catch(logStaying);
  } catch (error) {
    logStaying(error);
  }
}

async function endPushes(signal: AbortSignal) {
  try {
    const device = await getLocalDeviceState();
    if (device) await unregisterPushToken(device.deviceId, signal);
  } catch (error) {
    log('unregistering the push token failed', { error: String(error) });
  }
}

async function endOnServer(signal: AbortSignal) {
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
  await clearNotifications(); // a reply typed into one would be sent by the next user
  void deleteStoredPasswordKey();
  try {
    await clearTokens();
    await clearCachedUser();
    await setLeaving(false);
  } finally {
    publishSession(null);
    setActiveAccountScope(null);
  }
}

/** Ends a session that the server no longer accepts. Call inside `withSessionLock`. */
export async function endRejectedSession() {
  tellSessionEnding();
  disconnectPresenceSocket();
  await endSession();
}
