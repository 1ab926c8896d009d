import { type ComponentRef, type RefObject, useEffect, useEffectEvent } from 'react';
import type { View } from 'react-native';
import type { WheelMoves } from './wheel-moves';

/** After this long without a wheel event a swipe has ended. */
const QUIET_MS = 120;
const TURN_DISTANCE = 120;

/** Pinches of a trackpad come as a wheel with Ctrl, and the notches of a mouse are multiples of 120. */
const isMouseWheel = ({ deltaX, wheelDeltaY }: WheelEvent & { wheelDeltaY?: number }) =>
  deltaX === 0 && Boolean(wheelDeltaY) && wheelDeltaY! % 120 === 0;

export function useWheelMoves(layer: RefObject<ComponentRef<typeof View> | null>, moves: WheelMoves) {
  const current = useEffectEvent(() => moves);
  useEffect(() => {
    const element = layer.current as unknown as HTMLElement | null;
    let quiet: ReturnType<typeof setTimeout> | undefined;
    /** What the two fingers on a trackpad are doing, from the first event until it is quiet. */
    let swipe: 'moves' | 'leafs' | null = null;
    let offset = 0;
    let last = 0;
    let turned = false;

    const endSwipe = () => {
      if (swipe === 'leafs' && !turned) current().springBack?.();
      [swipe, offset, last, turned] = [null, 0, 0, false];
    };
    const hear = (event: WheelEvent) => {
      event.preventDefault(); // else the browser zooms the page
      event.stopPropagation(); // gestures listen below
      const { isZoomed, zoom, move, swipeTo, turnPage } = current();
      const { deltaX, deltaY, ctrlKey, clientX, clientY } = event;
      const isMouse = !swipe && isMouseWheel(event);
      if (ctrlKey || isMouse) return zoom(Math.exp(-deltaY * (isMouse ? 0.002 : 0.01)), clientX, clientY);

      clearTimeout(quiet);
      quiet = setTimeout(endSwipe, QUIET_MS);
      swipe ??= turnPage && !isZoomed(-deltaX, -deltaY) ? 'leafs' : 'moves';
      if (swipe === 'moves') return move(-deltaX, -deltaY);

      const push = Math.abs(deltaX);
      if (turned && push > last * 1.5 + 4) [offset, turned] = [0, false]; // a new swipe in the tail of the last
      last = push;
      if (turned) return;
      offset -= deltaX;
      turned = Math.abs(offset) > TURN_DISTANCE;
      if (turned) turnPage?.(offset < 0 ? 1 : -1);
      else swipeTo?.(offset);
    };
    element?.addEventListener('wheel', hear, { capture: true, passive: false });
    return () => {
      clearTimeout(quiet);
      element?.removeEventListener('wheel', hear, { capture: true });
    };
  }, [layer]);
}
