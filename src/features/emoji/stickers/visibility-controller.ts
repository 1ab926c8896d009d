import { createListeners } from '@/tools/listeners';

/** A list that has not moved for this long counts as stopped. */
const IDLE_MS = 120;
/** Interval of the notifications while the list keeps moving. */
const DEADLINE_MS = 450;

/** Notifies stickers that their list has moved. */
export interface StickerVisibilityChannel {
  /** Returns a function to unsubscribe. */
  subscribe(listener: () => void): () => void;
}

export interface StickerVisibilityController {
  ctx: StickerVisibilityChannel;
  /** Called whenever the list scrolls, or its content changes size. */
  notify(): void;
}

/** Notifies listeners soon after the list stops moving, and occasionally while it moves. */
export function createStickerVisibilityController(): StickerVisibilityController {
  const listeners = createListeners();
  let idleTimer: ReturnType<typeof setTimeout> | undefined;
  let deadlineTimer: ReturnType<typeof setTimeout> | undefined;

  const notifyListeners = () => {
    clearTimeout(idleTimer);
    clearTimeout(deadlineTimer);
    deadlineTimer = undefined;
    listeners.emit();
  };
  return {
    ctx: { subscribe: listeners.on },
    notify() {
      clearTimeout(idleTimer);
      idleTimer = setTimeout(notifyListeners, IDLE_MS);
      deadlineTimer ??= setTimeout(notifyListeners, DEADLINE_MS);
    },
  };
}
