import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import { createTrackpadSwipe, SWIPE_END_MS } from './trackpad-swipe';
import type { WheelGestureHandlers } from './wheel-gestures';

/** Trackpad pinches arrive as wheel events with Ctrl, and mouse wheel notches are multiples of 120. */
const isMouseWheel = ({ deltaX, wheelDeltaY }: WheelEvent & { wheelDeltaY?: number }) =>
  deltaX === 0 && Boolean(wheelDeltaY) && wheelDeltaY! % 120 === 0;

export function useWheelGestures(
  layer: RefObject<ComponentRef<typeof View> | null>,
  handlers: WheelGestureHandlers,
) {
  const getHandlers = useEffectEvent(() => handlers);
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    let idleTimer: ReturnType<typeof setTimeout> | undefined;
    /** What two fingers on a trackpad are doing, from the first event until there is a pause. */
    let swipe: 'moves' | 'pages' | null = null;
    const pageSwipe = createTrackpadSwipe(() => getHandlers());

    const endSwipe = () => {
      if (swipe === 'pages') pageSwipe.end();
      swipe = null;
    };
    const handleWheel = (event: WheelEvent) => {
      event.preventDefault(); // otherwise the browser zooms the page
      event.stopPropagation(); // gesture handlers listen below
      const { isZoomed, zoom, move, turnPage } = getHandlers();
      const { deltaX, deltaY, ctrlKey, clientX, clientY } = event;
      const isMouse = !swipe && isMouseWheel(event);
      if (ctrlKey || isMouse) return zoom(Math.exp(-deltaY * (isMouse ? 0.002 : 0.01)), clientX, clientY);

      clearTimeout(idleTimer);
      idleTimer = setTimeout(endSwipe, SWIPE_END_MS);
      swipe ??= turnPage && !isZoomed(-deltaX, -deltaY) ? 'pages' : 'moves';
      if (swipe === 'moves') move(-deltaX, -deltaY);
      else pageSwipe.push(deltaX);
    };
    element?.addEventListener('wheel', handleWheel, { capture: true, passive: false });
    return () => {
      clearTimeout(idleTimer);
      element?.removeEventListener('wheel', handleWheel, { capture: true });
    };
  }, [layer]);
}
