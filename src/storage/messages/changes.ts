import type { LocalMessagesChange } from '../types';

type Listener = (change: LocalMessagesChange) => void;

const listeners = new Set<Listener>();

/**
 * Notifies the listener right after every write that can change what a chat shows. Listeners only record the
 * change.
 */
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
      // The write is done: an error in one listener must not affect the others.
    }
  }
}
