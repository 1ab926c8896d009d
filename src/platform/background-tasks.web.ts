export type TaskData = Record<string, unknown>;

/** A page runs only while it is open: there is nobody to start these. */
export function defineBackgroundTask(_name: string, _run: (data: TaskData) => Promise<void>) {}

export function defineSystemTask(_name: string, _run: () => Promise<void>) {}

export async function registerNotificationTask(_name: string): Promise<void> {}
