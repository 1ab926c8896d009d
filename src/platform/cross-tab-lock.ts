/** A phone runs a single instance of the app, so there is no one to wait for. */
export function withCrossTabLock<T>(_name: string, task: () => Promise<T>): Promise<T> {
  return task();
}

/** For work that may start before its turn. */
export function takeTurn(_name: string): Turn {
  return { hasCome: Promise.resolve(), end() {} };
}

export interface Turn {
  hasCome: Promise<void>;
  end(): void;
}

/** Returns whether no other page of the app was open when this one started. */
export const isFirstPage = async (): Promise<boolean> => true;
