import type { LocalMessagesChange } from '../types';

type Listener = (change: LocalMessagesChange) => void;

const listeners = new Set<Listener>();

/** Told right after every write that can change what a chat shows. Listeners only take note. */
export function onLocalMessagesChanged(listener: Listener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

export function notifyLocalMessagesChanged(change: LocalMessagesChange) {
  for (const listener of [...listeners]) {
    try {
      listener(change);
    } catch {
      // The write has happened: one listener's trouble is not the others'.
    }
  }
}
