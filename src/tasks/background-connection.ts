import { defineBackgroundTask, defineHeadlessTask } from '@/platform/background-tasks';
import { getDevicePushToken } from '@/platform/notifications';
import { hydrateSessionForHeadless } from '@/store/auth-store';
// Importing these installs their handlers, which must exist before the connection delivers messages or calls.
import '@/session/call-events';
import '@/store/message-store';
import * as nativePush from '@/session/native-push';
import { setBackgroundConnectionWanted } from '@/session/realtime';
import { createDevLogger } from '@/tools/dev-logger';

const log = createDevLogger('background-connection');

export const BACKGROUND_CONNECTION_TASK = 'brantlow-background-connection';
/** Never finishes, so that the app's JavaScript keeps running as long as the native service does. */
const KEEP_ALIVE_TASK = 'kestrup-background-connection';

export function defineBackgroundConnectionTask() {
  defineHeadlessTask(KEEP_ALIVE_TASK, () => new Promise<void>(() => {}));
  defineBackgroundTask(BACKGROUND_CONNECTION_TASK, connectInBackground);
  if (!nativePush.isNotificationSettingsAvailable) {
    void stayConnectedWithoutPushes();
    return;
  }
  nativePush
    .registerBackgroundConnectionTask(BACKGROUND_CONNECTION_TASK)
    .catch((error) => log('registering the task failed', { error: String(error) }));
  if (nativePush.getBackgroundConnectionSettings().enabled) setBackgroundConnectionWanted(true);
}

/**
 * Pushes cannot wake a web page, nor an app built without push support. Both stay connected in the background
 * instead, to notify the user of new messages.
 */
async function stayConnectedWithoutPushes() {
  const pushToken = await getDevicePushToken().catch(() => null);
  if (!pushToken) setBackgroundConnectionWanted(true);
}

async function connectInBackground(): Promise<void> {
  try {
    if (!nativePush.getBackgroundConnectionSettings().enabled) return;
    if (!(await hydrateSessionForHeadless())) return;
    nativePush.acquireBackgroundKeepAlive();
    setBackgroundConnectionWanted(true, { connect: true });
  } catch (error) {
    log('connecting failed', { error: String(error) });
  }
}

/** Returns false if the native service could not be started or stopped right now. */
export function setBackgroundConnectionEnabled(enabled: boolean): boolean {
  const isApplied = nativePush.setBackgroundConnectionEnabled(enabled);
  setBackgroundConnectionWanted(enabled);
  return isApplied;
}
