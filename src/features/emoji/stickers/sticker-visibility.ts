import { createContext, type RefObject, useContext, useEffect, useState } from 'react';
import { Dimensions, type HostInstance } from 'react-native';
import {
  createStickerVisibilityController,
  type StickerVisibilityChannel,
  type StickerVisibilityController,
} from './visibility-controller';

const FIRST_CHECK_DELAY_MS = 60;

/** Provided around every scrolling list of stickers. Elsewhere, stickers always count as visible. */
export const StickerVisibilityContext = createContext<StickerVisibilityChannel | null>(null);

export function useStickerVisibilityController(): StickerVisibilityController {
  const [controller] = useState(createStickerVisibilityController);
  return controller;
}

/** Returns whether the view is within the window. */
export function useInViewport(view: RefObject<HostInstance | null>): boolean {
  const channel = useContext(StickerVisibilityContext);
  const [inView, setInView] = useState(false);
  useEffect(() => {
    if (!channel) return;
    let isCancelled = false;
    const checkVisibility = () =>
      view.current?.measureInWindow((x, y, width, height) => {
        const screen = Dimensions.get('window');
        const isVisible =
          height > 0 && y + height > 0 && y < screen.height && x + width > 0 && x < screen.width;
        if (!isCancelled) setInView(isVisible);
      });
    const firstCheck = setTimeout(checkVisibility, FIRST_CHECK_DELAY_MS);
    const unsubscribe = channel.subscribe(checkVisibility);
    return () => {
      isCancelled = true;
      clearTimeout(firstCheck);
      unsubscribe();
    };
  }, [channel, view]);
  return !channel || inView;
}
