import { defineBackgroundConnectionTask } from './background-connection';
import { defineBackgroundNotificationTask } from './background-notification';
import { defineInboxSyncTask } from './inbox-sync-task';
import { defineNotificationActionTasks } from './notification-actions';

/**
 * Defines everything the phone may start without a screen. Call it before the first screen: the process may
 * also be started for one of these tasks alone.
 */
export function defineBackgroundTasks() {
  defineBackgroundNotificationTask();
  defineNotificationActionTasks();
  defineInboxSyncTask();
  defineBackgroundConnectionTask();
}
