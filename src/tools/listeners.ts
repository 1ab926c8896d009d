/** Creates a list of listeners, which are called in the order of subscription. */
export function createListeners<Told extends unknown[] = []>() {
  const listeners = new Set<(...told: Told) => unknown>();
  return {
    /** Returns a function that unsubscribes. */
    on(listener: (...told: Told) => unknown): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    emit(...told: Told) {
      for (const listener of [...listeners]) listener(...told);
    },
  };
}

/** Combines several stop functions into one. */
export const combineCleanups =
  (...stops: (() => void)[]) =>
  () => {
    for (const stop of stops) stop();
  };
