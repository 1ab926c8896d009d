/** A phone runs a single instance of the app, so there is no one to wait for. */
export function withCrossTabLock<T>(_name: string, task: () => Promise<T>): Promise<T> {
  return task();
}

/** Requests a lock for work that may start before the lock is acquired. */
export function acquireCrossTabLock(_name: string): CrossTabLock {
  return { acquired: Promise.resolve(), release() {} };
}

export interface CrossTabLock {
  acquired: Promise<void>;
  release(): void;
}

/** Returns whether no other page of the app was open when this one started. */
export const isFirstBrowserTab = async (): Promise<boolean> => true;
