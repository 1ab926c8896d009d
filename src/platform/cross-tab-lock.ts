/** A phone runs one instance of the app: nobody to wait for. */
export function withCrossTabLock<T>(_name: string, task: () => Promise<T>): Promise<T> {
  return task();
}

/** For work that may begin before its turn has come. */
export function takeTurn(_name: string): Turn {
  return { hasCome: Promise.resolve(), end() {} };
}

export interface Turn {
  hasCome: Promise<void>;
  end(): void;
}

/** Whether no other page of the app was open when this one began. */
export const isFirstPage = async (): Promise<boolean> => true;
