import { revokeThisDeviceSession } from '@/api/auth-service';
import { setActiveAccountScope } from '@/core/account-scope';
import { finishSignIn, forgetPasswordKey } from '@/crypto/password-keys';
import { eventsBetweenTabs } from '@/platform/other-tabs';
import { apiClient } from '@/session/api-client';
import { apiPath } from '@/session/api-path';
import { clearNotifications, unregisterPushToken } from '@/session/notifications';
import { disconnectPresenceSocket } from '@/session/realtime';
import { clearCachedUser, clearTokens, getAccessToken, setLeaving } from '@/session/secure-vault';
import { clearLocalDeviceState, getLocalDeviceState } from '@/storage/device-state';
import { createDevLogger } from '@/tools/dev-logger';
import { createListeners } from '@/tools/listeners';
import { changeSession, sessionWatch, withSessionEntries } from './entries';
import { publish } from './state';

const log = createDevLogger('auth-store');

/** The server is told of a sign-out for so long. */
const LEAVING_MAX_MS = 3000;

const endings = createListeners();
const endingsElsewhere = eventsBetweenTabs<null>('session-ending');
endingsElsewhere.listen(() => endings.tell());

/** Listeners run at once, in all tabs, when a session is about to end, whoever ends it. */
export const onSessionEnding = endings.on;

function tellSessionEnding() {
  endingsElsewhere.tell(null); // first of all: a call in another tab needs the channel, which closes with the session
  void clearNotifications();
  endings.tell();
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
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isLate = new Promise<'late'>((resolve) => {
    timer = setTimeout(resolve, LEAVING_MAX_MS, 'late');
  });
  const outcome = await Promise.race([tellLeaving(leaving.signal), isLate]);
  clearTimeout(timer);
  // A late answer would clear the device of whoever signs in next.
  leaving.abort();
  if (outcome === 'late') {
    await revokeWithoutWaiting(isSameSession).catch((error) =>
      log('the device stays signed in', { error: String(error) }),
    );
  }
}

/** The request goes on by itself, also after the end of the page. */
async function revokeWithoutWaiting(isSameSession: () => boolean) {
  const [device, token] = await Promise.all([getLocalDeviceState(), getAccessToken()]);
  if (!device || !token || !isSameSession()) return;
  // The same person may sign in again before the server hears of it: that session needs a device of its own.
  await clearLocalDeviceState();
  const headers = { Authorization: `Bearer ${token}` }; // which this device is about to forget
  apiClient
    .delete(apiPath`/devices/${device.deviceId}`, { headers, behindDecoy: true, keepalive: true })
    .catch((error) => log('the device stays signed in', { error: String(error) }));
}

async function tellLeaving(signal: AbortSignal) {
  const isSameSession = sessionWatch();
  try {
    const device = await getLocalDeviceState();
    if (device) await unregisterPushToken(device.deviceId, signal);
  } catch (error) {
    log('unregistering the push token failed', { error: String(error) });
  }
  try {
    if (isSameSession() && !signal.aborted) await revokeThisDeviceSession(signal);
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
  await clearNotifications(); // what is typed into one would be sent by whoever signs in next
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
