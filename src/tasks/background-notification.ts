import { runInboxSync } from '@/messaging/inbox-sync';
import { defineBackgroundTask, registerNotificationTask } from '@/platform/background-tasks';
import { AUTH, apiClient } from '@/session/api-client';
import {
  clearNotificationsInDecoyMode,
  type NotificationResponse,
  parseTaskResponse,
  syncBadgeCount,
} from '@/session/notifications';
import { getAccessToken } from '@/session/secure-vault';
import { useAppLockStore } from '@/store/app-lock-store';
import { hydrateSessionForHeadless } from '@/store/auth-store';
import { createDevLogger } from '@/tools/dev-logger';
import { handleQuickReply, sendWaitingMessages } from './quick-reply';

const log = createDevLogger('background-notification');

const BACKGROUND_NOTIFICATION_TASK = 'brantlow-background-notification';

/** Handles notification events while the app is not in the foreground. */
export function defineBackgroundNotificationTask() {
  defineBackgroundTask(BACKGROUND_NOTIFICATION_TASK, async (data) => {
    const response = parseTaskResponse(data);
    await (response ? sendTypedReply(response) : updateInboxAndBadge());
  });
  registerNotificationTask(BACKGROUND_NOTIFICATION_TASK).catch((error) =>
    log('registering the task failed', { error: String(error) }),
  );
}

/** Sends a reply typed into a notification. Without a session there is no user to send it for. */
async function sendTypedReply(response: NotificationResponse): Promise<void> {
  try {
    if (await hydrateSessionForHeadless()) await handleQuickReply(response);
  } catch (error) {
    log('handling a typed reply failed', { error: String(error) });
  }
}

/** Updates the inbox and the badge after a notification has arrived. */
async function updateInboxAndBadge(): Promise<void> {
  try {
    if (!(await getAccessToken())) return;
    await useAppLockStore.getState().restoreDecoyMode();
    const sync = syncInbox().catch((error) => log('the inbox sync failed', { error: String(error) }));
    const { badgeCount } = await apiClient.get<{ badgeCount: number }>('/me/unread-counts', AUTH);
    await syncBadgeCount(badgeCount, 'push_received');
    await sync;
  } catch (error) {
    log('the task failed', { error: String(error) });
  } finally {
    await clearNotificationsInDecoyMode();
  }
}

async function syncInbox(): Promise<void> {
  if (!(await hydrateSessionForHeadless())) return;
  await runInboxSync('background-task');
  await sendWaitingMessages();
}
