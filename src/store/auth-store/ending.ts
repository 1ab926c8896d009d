import { getThisDeviceId, revokeInBackground, revokeThisDeviceSession } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import { finishSignIn, forgetPasswordKey } from '@/crypto/password-keys';
import { eventsBetweenTabs } from '@/platform/other-tabs';
import { clearNotifications, unregisterPushToken } from '@/session/notifications';
import { disconnectPresenceSocket } from '@/session/realtime';
import { clearCachedUser, clearTokens, getAccessToken, setLeaving } from '@/session/secure-vault';
import { getLocalDeviceState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { forgetLateSignOut, noteLateSignOut } from './device';
import { changeSession, sessionWatch, withSessionEntries } from './entries';
import { publish } from './state';

const log = createDevLogger('auth-store');

/** A sign-out waits so long for the server. */
const LEAVING_MAX_MS = 3000;
/** And so long for its own database. */
const READING_MAX_MS = 500;

const endings = createListeners<[isHere: boolean]>();
const endingsElsewhere = eventsBetweenTabs<null>('session-ending');
endingsElsewhere.listen(() => endings.tell(false));

/**
 * Listeners run at once, in all tabs, when a session is about to end, whoever ends it. `isHere` in one of them: another one
 * may have slept, and hear of it when the next person has signed in.
 */
export const onSessionEnding = endings.on;

function tellSessionEnding() {
  endingsElsewhere.tell(null); // first of all: a call in another tab needs the channel, which closes with the session
  void clearNotifications();
  endings.tell(true);
}

export async function logout() {
  const isSameSession = sessionWatch();
  await setLeaving(true).catch((error) => log('leaving was not noted', { error: String(error) }));
  await leaveServer();
  await withSessionEntries(async () => {
    if (isSameSession()) await endSession();
  });
}

/** Calls, messages and pushes end first, then the session itself. Never rejects, and waits for no dead line. */
export async function leaveServer() {
  tellSessionEnding();
  disconnectPresenceSocket();
  const isSameSession = sessionWatch();
  const leaving = new AbortController();
  const { signal } = leaving;
  let hasAsked = false; // what ends the session has left then, and may arrive also when it is given up here
  const tell = async () => {
    await endPushes(signal);
    if (!isSameSession() || signal.aborted) return;
    hasAsked = true;
    await endOnServer(signal);
  };
  const isTold = await isDoneWithin(LEAVING_MAX_MS, tell());
  // A late answer would clear the device of whoever signs in next.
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

/** On a slow line the server hears of the sign-out when the device has forgotten it. Never rejects. */
async function tellLate(isSameSession: () => boolean, hasAsked: boolean) {
  const logStaying = (error: unknown) => log('the device stays signed in', { error: String(error) });
  try {
    const [deviceId, accessToken] = await Promise.all([getThisDeviceId(), getAccessToken()]);
    if (!deviceId || !accessToken || !isSameSession()) return;
    // A full device takes no note. The server is to hear all the same.
    await noteLateSignOut(deviceId).catch((error) => log('not noted', { error: String(error) }));
    revokeInBackground(deviceId, accessToken)
      .catch((error) => {
        logStaying(error);
        // What has broken off does not arrive any more. What was given up for its time may, or be at work on the server.
        if (!hasAsked && error instanceof TypeError) return forgetLateSignOut(deviceId);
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
    // Without a network the person is signed out here all the same.
    log('ending the device session failed', { error: String(error) });
  }
}

/** Inside `withSessionEntries`. Nothing of the person is left in memory for the next one. */
export async function endSession() {
  forgetPasswordKey();
  await clearSession();
}

/** Inside `withSessionEntries`. Leaves the password key, which may be that of whoever signs in now. */
export async function clearSession() {
  changeSession();
  await clearNotifications(); // a reply typed into one would be sent by whoever signs in next
  void finishSignIn();
  try {
    await clearTokens();
    await clearCachedUser();
    await setLeaving(false);
  } finally {
    publish(null);
    setActiveAccountScope(null);
  }
}

/** The server does not know the session any more. Inside `withSessionEntries`. */
export async function endRefusedSession() {
  tellSessionEnding();
  disconnectPresenceSocket();
  await endSession();
}
