import { createDevLogger } from '@/core/dev-logger';
import { isDecoyMode } from '@/core/this-account';
import { runInboxSync } from '@/messaging/inbox-sync';
import { defineBackgroundTask, registerNotificationTask } from '@/platform/background-tasks';
import { AUTH, apiClient } from '@/session/api-client';
import { clearNotifications, syncBadgeCount } from '@/session/notifications';
import { getAccessToken } from '@/session/secure-vault';
import { useAppLockStore } from '@/store/app-lock-store';
import { hydrateSessionForHeadless } from '@/store/auth-store';

const log = createDevLogger('background-notification');

const BACKGROUND_NOTIFICATION_TASK = 'brantlow-background-notification';

/** A notification arrived while the app was not in front: bring inbox and badge up to date. */
export function defineBackgroundNotificationTask() {
  defineBackgroundTask(BACKGROUND_NOTIFICATION_TASK, catchUp);
  registerNotificationTask(BACKGROUND_NOTIFICATION_TASK).catch((error) =>
    log('registering the task failed', { error: String(error) }),
  );
}

async function catchUp(): Promise<void> {
  try {
    if (!(await getAccessToken())) return;
    await useAppLockStore.getState().recallDecoyMode();
    if (isDecoyMode()) return await clearNotifications();
    const sync = syncInbox().catch((error) => log('the inbox sync failed', { error: String(error) }));
    const { badgeCount } = await apiClient.get<{ badgeCount: number }>('/me/unread-counts', AUTH);
    await syncBadgeCount(badgeCount, 'push_received');
    await sync;
  } catch (error) {
    log('the task failed', { error: String(error) });
  }
}

async function syncInbox(): Promise<void> {
  if (await hydrateSessionForHeadless()) await runInboxSync('background-task');
}
