/** Creates a list of listeners, which are called in the order of subscription. */
export function createListeners<Args extends unknown[] = []>() {
  const listeners = new Set<(...args: Args) => unknown>();
  return {
    /** Returns a function that unsubscribes. */
    on(listener: (...args: Args) => unknown): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    emit(...args: Args) {
      for (const listener of [...listeners]) listener(...args);
    },
  };
}

/** Combines several cleanup functions into one. */
export const combineCleanups =
  (...cleanups: (() => void)[]) =>
  () => {
    for (const cleanUp of cleanups) cleanUp();
  };
