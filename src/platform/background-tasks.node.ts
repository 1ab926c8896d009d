export type TaskData = Record<string, unknown>;

/** For tests, which start a task by name as the device would. */
export const definedTasks = new Map<string, (data: TaskData) => Promise<void>>();

export function defineBackgroundTask(name: string, run: (data: TaskData) => Promise<void>) {
  definedTasks.set(name, run);
}

export function defineHeadlessTask(name: string, run: () => Promise<void>) {
  definedTasks.set(name, run);
}

export async function registerNotificationTask(_name: string): Promise<void> {}
