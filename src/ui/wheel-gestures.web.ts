import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import { createTrackpadSwipe, SWIPE_END_MS } from './trackpad-swipe';
import type { WheelGestureHandlers } from './wheel-gestures';

/** Exponent of the zoom factor for each pixel that a wheel event reports. */
const MOUSE_ZOOM_SPEED = 0.002;
const PINCH_ZOOM_SPEED = 0.01;

/** The notches of a mouse wheel are multiples of 120. */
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
      const { canMove, zoom, move, turnPage } = getHandlers();
      const { deltaX, deltaY, ctrlKey, clientX, clientY } = event;
      const isPinch = ctrlKey; // browsers report a trackpad pinch like a wheel with Ctrl
      const isMouse = !swipe && isMouseWheel(event); // during a swipe, two fingers may push as far as a notch
      if (isPinch || isMouse) {
        const speed = isMouse ? MOUSE_ZOOM_SPEED : PINCH_ZOOM_SPEED;
        return zoom(Math.exp(-deltaY * speed), clientX, clientY);
      }

      clearTimeout(idleTimer);
      idleTimer = setTimeout(endSwipe, SWIPE_END_MS);
      swipe ??= turnPage && !canMove(-deltaX, -deltaY) ? 'pages' : 'moves';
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
