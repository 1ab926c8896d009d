import { defineBackgroundConnectionTask } from './background-connection';
import { defineBackgroundNotificationTask } from './background-notification';
import { defineInboxSyncTask } from './inbox-sync-task';
import { defineNotificationActionTasks } from './notification-actions';

/**
 * Everything the phone may start without a screen. To be called before the first screen: the
 * program also starts for one of these tasks alone.
 */
export function defineBackgroundTasks() {
  defineBackgroundNotificationTask();
  defineNotificationActionTasks();
  defineInboxSyncTask();
  defineBackgroundConnectionTask();
}
