import { createListeners } from '@/tools/listeners';

const QUIET_MS = 120;
const DEADLINE_MS = 450;

/** Tells stickers that the list they are in has moved. */
export interface StickerVisibilityChannel {
  /** Returns how to leave again. */
  subscribe(listener: () => void): () => void;
}

export interface StickerVisibilityController {
  ctx: StickerVisibilityChannel;
  /** Whenever the list scrolls, or what is in it changes its size. */
  notify(): void;
}

/** Listeners hear of a move soon after it ends, and now and then while it goes on. */
export function createStickerVisibilityController(): StickerVisibilityController {
  const moves = createListeners();
  let quiet: ReturnType<typeof setTimeout> | undefined;
  let deadline: ReturnType<typeof setTimeout> | undefined;

  const tell = () => {
    clearTimeout(quiet);
    clearTimeout(deadline);
    deadline = undefined;
    moves.tell();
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
