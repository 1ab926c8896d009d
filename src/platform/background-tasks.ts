import * as Notifications from 'expo-notifications';
import * as TaskManager from 'expo-task-manager';
import { AppRegistry } from 'react-native';

export type TaskData = Record<string, unknown>;

/** A task that the app's own native module starts by name, without screens. */
export function defineHeadlessTask(name: string, run: (data: TaskData) => Promise<void>) {
  AppRegistry.registerHeadlessTask(name, () => (data) => run(data ?? {}));
}

/** The task that runs when a push arrives while no screen is up. */
export function defineNotificationTask(name: string, run: (data: TaskData) => Promise<void>) {
  TaskManager.defineTask(name, async ({ data, error }) => {
    if (!error) await run((data ?? {}) as TaskData);
  });
  Notifications.registerTaskAsync(name).catch(() => {}); // a device without push services
}
