import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import { createTrackpadSwipe, SWIPE_END_MS, type SwipeHandlers } from './trackpad-swipe';

/** Two trackpad fingers that start horizontally swipe between pages; otherwise they scroll the content. */
export function useTrackpadPaging(
  layer: RefObject<ComponentRef<typeof View> | null>,
  handlers: SwipeHandlers,
) {
  const getHandlers = useEffectEvent(() => handlers);
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    const pageSwipe = createTrackpadSwipe(() => getHandlers());
    let idleTimer: ReturnType<typeof setTimeout> | undefined;
    /** From the first event until there is a pause. */
    let swipe: 'pages' | 'scrolls' | null = null;

    const end = () => {
      if (swipe === 'pages') pageSwipe.end();
      swipe = null;
    };
    const handleWheel = (event: WheelEvent) => {
      const { deltaX, deltaY, ctrlKey } = event;
      if (ctrlKey) return; // a pinch
      clearTimeout(idleTimer);
      idleTimer = setTimeout(end, SWIPE_END_MS);
      swipe ??= Math.abs(deltaX) > Math.abs(deltaY) ? 'pages' : 'scrolls';
      if (swipe === 'scrolls') return;
      event.preventDefault(); // otherwise the browser goes back in its history
      pageSwipe.push(deltaX);
    };
    element?.addEventListener('wheel', handleWheel, { passive: false });
    return () => {
      clearTimeout(idleTimer);
      element?.removeEventListener('wheel', handleWheel);
    };
  }, [layer]);
}
