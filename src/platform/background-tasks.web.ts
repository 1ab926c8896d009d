export type TaskData = Record<string, unknown>;

/** A page only runs while it is open, so nothing could start these tasks. */
export function defineBackgroundTask(_name: string, _run: (data: TaskData) => Promise<void>) {}

export function defineHeadlessTask(_name: string, _run: () => Promise<void>) {}

export async function registerNotificationTask(_name: string): Promise<void> {}
