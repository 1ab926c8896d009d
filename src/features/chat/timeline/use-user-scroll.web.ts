import { type TouchEvent, useEffect, useRef } from 'react';
import { onAppStateChange } from '@/platform/app-state';
import { afterNextFrame } from '@/ui/after-next-frame';
import { useStableCallback } from '@/ui/use-stable-callback';

/**
 * The list is at rest once this time and another frame have passed without a scroll event. The time alone is
 * not enough, because a busy device renders few frames. `scrollend` is no alternative: it also fires after
 * scrolling by script.
 */
const REST_MS = 150;

interface UserScrollEvents {
  /** Called for each touch, click, wheel step and key press. */
  onInput(): void;
  /** Called for each step by which the user scrolls the list. */
  onScroll(): void;
  /** Called when the user has let go and the list has come to rest. */
  onEnd(): void;
}

/** Tracks whether the user moves the list by touch, wheel or keyboard, including its momentum. */
export function useUserScroll({ onInput, onScroll, onEnd }: UserScrollEvents) {
  const isScrolling = useRef(false);
  const isTouching = useRef(false);
  const cancelRest = useRef(() => {});
  useEffect(() => () => cancelRest.current(), []);

  const reset = () => {
    cancelRest.current();
    isScrolling.current = false;
  };
  const finish = useStableCallback(() => {
    reset();
    onEnd();
  });
  const markScrolling = () => {
    cancelRest.current();
    isScrolling.current = true;
    if (isTouching.current) return;
    const rest = setTimeout(() => {
      cancelRest.current = afterNextFrame(finish);
    }, REST_MS);
    cancelRest.current = () => clearTimeout(rest);
  };
  // A page in the background has no frames to wait for.
  useEffect(() => onAppStateChange(() => isScrolling.current && finish()), [finish]);
  const handleInput = () => {
    onInput();
    markScrolling();
  };
  const updateTouches = useStableCallback(({ touches }: { touches: { length: number } }) => {
    isTouching.current = touches.length > 0;
    markScrolling();
  });
  return {
    isScrolling: () => isScrolling.current,
    /** Something else is moving the list now. */
    reset,
    events: {
      onPointerDown: handleInput,
      onTouchStart: (event: TouchEvent) => {
        updateTouches(event);
        // Touch events keep going to the touched element, even after it has left the list: listen there.
        const touched = event.target as HTMLElement;
        for (const end of ['touchend', 'touchcancel'] as const) touched.addEventListener(end, updateTouches);
      },
      onWheel: handleInput,
      onKeyDown: handleInput,
      onScroll: () => {
        if (!isScrolling.current) return;
        markScrolling();
        onScroll();
      },
    },
  };
}
