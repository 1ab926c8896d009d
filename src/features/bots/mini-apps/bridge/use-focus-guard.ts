import { type RefObject, useEffect, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';

/** Too short to type two characters. */
const CHECK_INTERVAL_MS = 100;

/**
 * Prevents a framed page from stealing the focus, and with it what the user types elsewhere, even the PIN.
 * Only `display: none` is safe, but the page then loses its layout. So it is used while the app is locked,
 * and otherwise only for a hidden page that has already taken the focus. Returns true while it is needed.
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
