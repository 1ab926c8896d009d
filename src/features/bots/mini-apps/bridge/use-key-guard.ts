import { type RefObject, useEffect, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';

/** Nobody types two letters meanwhile. */
const LOOK_MS = 100;

/**
 * A page in a frame can take the focus at any time, and with it what is typed elsewhere, the PIN included. Only one
 * that is not drawn cannot. That costs it its layout, so out of view it is done to those only that have tried. True
 * while the page must not be drawn.
 */
export function useKeyGuard(frame: RefObject<HTMLIFrameElement | null>, isHidden: boolean): boolean {
  const isLocked = useAppLockStore((state) => state.locked);
  const [hasTried, setTried] = useState(false);
  useEffect(() => {
    if (!isHidden || hasTried) return;
    // No event tells that the focus has gone from one frame to another.
    let former = document.activeElement;
    const timer = setInterval(() => {
      const { activeElement } = document;
      if (activeElement !== frame.current) {
        former = activeElement;
        return;
      }
      setTried(true);
      frame.current?.blur();
      if (former instanceof HTMLElement) former.focus({ preventScroll: true });
    }, LOOK_MS);
    return () => clearInterval(timer);
  }, [frame, isHidden, hasTried]);
  return isLocked || (hasTried && isHidden);
}
