export type TaskData = Record<string, unknown>;

/** A page runs only while it is open: there is nobody to start these. */
export function defineHeadlessTask(_name: string, _run: (data: TaskData) => Promise<void>) {}

export function defineNotificationTask(_name: string, _run: (data: TaskData) => Promise<void>) {}
