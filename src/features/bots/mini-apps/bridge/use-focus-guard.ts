import { type RefObject, useEffect, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';

/** Too short to type two characters. */
const CHECK_INTERVAL_MS = 100;

/**
 * Keeps a framed page from taking the focus, and with it what is typed elsewhere, the PIN included. Only
 * `display: none` prevents that, but it costs the page its layout, so a page that is merely hidden is
 * affected only once it has tried. Returns true while the page must not be displayed.
 */
export function useFocusGuard(frame: RefObject<HTMLIFrameElement | null>, isHidden: boolean): boolean {
  const isLocked = useAppLockStore((state) => state.locked);
  const [hasStolenFocus, setStolenFocus] = useState(false);
  useEffect(() => {
    if (!isHidden || hasStolenFocus) return;
    // No event fires when the focus moves from one frame to another.
    let previousElement = document.activeElement;
    const timer = setInterval(() => {
      const { activeElement } = document;
      if (activeElement !== frame.current) {
        previousElement = activeElement;
        return;
      }
      setStolenFocus(true);
      frame.current?.blur();
      if (previousElement instanceof HTMLElement) previousElement.focus({ preventScroll: true });
    }, CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [frame, isHidden, hasStolenFocus]);
  return isLocked || (hasStolenFocus && isHidden);
}
