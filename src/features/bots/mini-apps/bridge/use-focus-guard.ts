import { type RefObject, useEffect, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';

/** Too short to type two characters. */
const LOOK_MS = 100;

/**
 * Keeps a framed page from taking the focus, and with it what is typed elsewhere, the PIN included. Only
 * `display: none` prevents that, but it costs the page its layout, so a page that is merely hidden is
 * affected only once it has tried. Returns true while the page must not be displayed.
 */
export function useFocusGuard(frame: RefObject<HTMLIFrameElement | null>, isHidden: boolean): boolean {
  const isLocked = useAppLockStore((state) => state.locked);
  const [hasTried, setTried] = useState(false);
  useEffect(() => {
    if (!isHidden || hasTried) return;
    // No event fires when the focus moves from one frame to another.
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
