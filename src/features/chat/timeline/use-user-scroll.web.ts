import { type TouchEvent, useEffect, useRef } from 'react';
import { onAppStateChange } from '@/platform/app-state';
import { afterNextFrame } from '@/ui/after-next-frame';
import { useStableCallback } from '@/ui/use-stable-callback';

/**
 * This long after its last scroll event the list is at rest, unless the next frame brings another one: a busy
 * device renders few of them. `scrollend` also fires after scrolling by script.
 */
const REST_MS = 150;

interface UserScrollEvents {
  onTouch(): void;
  /** Called for each step by which the user scrolls the list. */
  onMove(): void;
  /** The user has let go, and the list has come to rest. */
  onLeave(): void;
}

/** Tracks whether the user moves the list by touch, wheel or keyboard, including its momentum. */
export function useUserScroll({ onTouch, onMove, onLeave }: UserScrollEvents) {
  const isOn = useRef(false);
  const hasFinger = useRef(false);
  const callOffRest = useRef(() => {});
  useEffect(() => () => callOffRest.current(), []);

  const takeOff = () => {
    callOffRest.current();
    isOn.current = false;
  };
  const leave = useStableCallback(() => {
    takeOff();
    onLeave();
  });
  const keepOn = () => {
    callOffRest.current();
    isOn.current = true;
    if (hasFinger.current) return;
    const rest = setTimeout(() => {
      callOffRest.current = afterNextFrame(leave);
    }, REST_MS);
    callOffRest.current = () => clearTimeout(rest);
  };
  // A page in the background has no frames to wait for.
  useEffect(() => onAppStateChange(() => isOn.current && leave()), [leave]);
  const touch = () => {
    onTouch();
    keepOn();
  };
  const countFingers = useStableCallback(({ touches }: { touches: { length: number } }) => {
    hasFinger.current = touches.length > 0;
    keepOn();
  });
  return {
    isOn: () => isOn.current,
    /** Something else is moving the list now. */
    takeOff,
    events: {
      onPointerDown: touch,
      onTouchStart: (event: TouchEvent) => {
        countFingers(event);
        // Touch events keep going to the touched element, even after it has left the list: listen there.
        const touched = event.target as HTMLElement;
        for (const end of ['touchend', 'touchcancel'] as const) touched.addEventListener(end, countFingers);
      },
      onWheel: touch,
      onKeyDown: touch,
      onScroll: () => {
        if (!isOn.current) return;
        keepOn();
        onMove();
      },
    },
  };
}
