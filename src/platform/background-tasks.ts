import * as Notifications from 'expo-notifications';
import * as TaskManager from 'expo-task-manager';
import { AppRegistry } from 'react-native';

export type TaskData = Record<string, unknown>;

/** Defines a task that the push module or the notification service starts by name, without any screens. */
export function defineBackgroundTask(name: string, run: (data: TaskData) => Promise<void>) {
  TaskManager.defineTask<TaskData | null>(name, async ({ data, error }) => {
    if (error) throw new Error(error.message); // the runner logs it and ends the task
    await run(data ?? {});
  });
}

/** Defines a task that a native service of the app starts by name, even while other tasks are running. */
export function defineHeadlessTask(name: string, run: () => Promise<void>) {
  AppRegistry.registerHeadlessTask(name, () => run);
}

/** Registers the task to run when a notification arrives while the app is in the background. */
export async function registerNotificationTask(name: string): Promise<void> {
  await Notifications.registerTaskAsync(name);
}
