import * as Notifications from 'expo-notifications';
import * as TaskManager from 'expo-task-manager';
import { AppRegistry } from 'react-native';

export type TaskData = Record<string, unknown>;

/** A task that the app's push module or the notification service starts by its name, without screens. */
export function defineBackgroundTask(name: string, run: (data: TaskData) => Promise<void>) {
  TaskManager.defineTask<TaskData | null>(name, async ({ data, error }) => {
    if (error) throw new Error(error.message); // the runner writes it down and ends the task
    await run(data ?? {});
  });
}

/** A task of the system itself; its service starts it beside the others. */
export function defineSystemTask(name: string, run: () => Promise<void>) {
  AppRegistry.registerHeadlessTask(name, () => run);
}

/** The task to run when a notification arrives while the app is not in front. */
export async function registerNotificationTask(name: string): Promise<void> {
  await Notifications.registerTaskAsync(name);
}
