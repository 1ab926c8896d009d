import { createListeners } from '@/tools/listeners';

const QUIET_MS = 120;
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

/** Notifies listeners soon after a move ends, and occasionally during it. */
export function createStickerVisibilityController(): StickerVisibilityController {
  const moves = createListeners();
  let quiet: ReturnType<typeof setTimeout> | undefined;
  let deadline: ReturnType<typeof setTimeout> | undefined;

  const tell = () => {
    clearTimeout(quiet);
    clearTimeout(deadline);
    deadline = undefined;
    moves.emit();
  };
  return {
    ctx: { subscribe: moves.on },
    notify() {
      clearTimeout(quiet);
      quiet = setTimeout(tell, QUIET_MS);
      deadline ??= setTimeout(tell, DEADLINE_MS);
    },
  };
}
