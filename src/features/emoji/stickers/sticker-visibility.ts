import { createContext, type RefObject, useContext, useEffect, useState } from 'react';
import { Dimensions, type HostInstance } from 'react-native';

const QUIET_MS = 120;
const DEADLINE_MS = 450;
const FIRST_LOOK_MS = 60;

/** Tells stickers that the list they are in has moved. */
export interface StickerVisibilityChannel {
  /** Returns how to leave again. */
  subscribe(listener: () => void): () => void;
}

/** Around every scrolling list of stickers; elsewhere a sticker counts as seen all the time. */
export const StickerVisibilityContext = createContext<StickerVisibilityChannel | null>(null);

export interface StickerVisibilityController {
  ctx: StickerVisibilityChannel;
  /** Whenever the list scrolls, or what is in it changes its size. */
  notify(): void;
}

/** Listeners hear of a move soon after it ends, and now and then while it goes on. */
export function createStickerVisibilityController(): StickerVisibilityController {
  const listeners = new Set<() => void>();
  let quiet: ReturnType<typeof setTimeout> | undefined;
  let deadline: ReturnType<typeof setTimeout> | undefined;

  const tell = () => {
    clearTimeout(quiet);
    clearTimeout(deadline);
    deadline = undefined;
    for (const listener of [...listeners]) listener();
  };
  return {
    ctx: {
      subscribe(listener) {
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    notify() {
      clearTimeout(quiet);
      quiet = setTimeout(tell, QUIET_MS);
      deadline ??= setTimeout(tell, DEADLINE_MS);
    },
  };
}

export function useStickerVisibilityController(): StickerVisibilityController {
  const [controller] = useState(createStickerVisibilityController);
  return controller;
}

/** Whether the view lies in the window. */
export function useInViewport(view: RefObject<HostInstance | null>): boolean {
  const channel = useContext(StickerVisibilityContext);
  const [inView, setInView] = useState(false);
  useEffect(() => {
    if (!channel) return;
    let ended = false;
    const look = () =>
      view.current?.measureInWindow((x, y, width, height) => {
        const screen = Dimensions.get('window');
        const isIn = height > 0 && y + height > 0 && y < screen.height && x + width > 0 && x < screen.width;
        if (!ended) setInView(isIn);
      });
    const first = setTimeout(look, FIRST_LOOK_MS);
    const leave = channel.subscribe(look);
    return () => {
      ended = true;
      clearTimeout(first);
      leave();
    };
  }, [channel, view]);
  return !channel || inView;
}
