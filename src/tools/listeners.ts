/** Those who want to hear of one thing, in the order in which they came. */
export function createListeners<Told extends unknown[] = []>() {
  const listeners = new Set<(...told: Told) => unknown>();
  return {
    /** The answer takes the wish back. */
    on(listener: (...told: Told) => unknown): () => void {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
    tell(...told: Told) {
      for (const listener of [...listeners]) listener(...told);
    },
  };
}

/** Ends several of them at once. */
export const stopAll =
  (...stops: (() => void)[]) =>
  () => {
    for (const stop of stops) stop();
  };
