import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import { QUIET_MS, type SwipeMoves, trackpadSwipe } from './trackpad-swipe';

/** Two trackpad fingers that start horizontally swipe between pages; otherwise they scroll the content. */
export function useWheelPages(layer: RefObject<ComponentRef<typeof View> | null>, moves: SwipeMoves) {
  const current = useEffectEvent(() => moves);
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    const pages = trackpadSwipe(() => current());
    let quiet: ReturnType<typeof setTimeout> | undefined;
    /** From the first event until there is a pause. */
    let swipe: 'sideways' | 'scrolls' | null = null;

    const end = () => {
      if (swipe === 'sideways') pages.end();
      swipe = null;
    };
    const hear = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey } = event;
      if (ctrlKey) return; // a pinch
      clearTimeout(quiet);
      quiet = setTimeout(end, QUIET_MS);
      swipe ??= Math.abs(deltaX) > Math.abs(deltaY) ? 'sideways' : 'scrolls';
      if (swipe === 'scrolls') return;
      event.preventDefault(); // otherwise the browser goes back in its history
      pages.push(deltaX);
    };
    element?.addEventListener('wheel', hear, { passive: false });
    return () => {
      clearTimeout(quiet);
      element?.removeEventListener('wheel', hear);
    };
  }, [layer]);
}
