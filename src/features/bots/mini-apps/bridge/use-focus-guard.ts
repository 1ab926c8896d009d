import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';
import { isOver } from '@/tools/is-over';

/** Too short to type two characters. */
const CHECK_INTERVAL_MS = 100;
/** Some games take the focus whenever their tab becomes visible, but not again within this time. */
const MIN_FOCUS_GAP_MS = 3000;

/**
 * Prevents a framed page from stealing the focus, and with it what the user types elsewhere, even the PIN.
 * Of all ways to hide it, only `display: none` helps, but the page then loses its layout. So it is used while
 * the app is locked, and otherwise only for a hidden page that has already taken the focus. Returns true while
 * it is needed. With `window.focus()`, a page can take the focus even then: calls `onBypass` if it does so
 * repeatedly.
 */
export function useFocusGuard(
  frame: RefObject<HTMLIFrameElement | null>,
  isHidden: boolean,
  onBypass: () => void,
): boolean {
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

  const isBlocked = isLocked || (hasStolenFocus && isHidden);
  const reportBypass = useEffectEvent(onBypass);
  useEffect(() => {
    if (!isBlocked) return;
    let focusedAt = 0;
    const timer = setInterval(() => {
      if (document.activeElement !== frame.current) return;
      if (!isOver(focusedAt, MIN_FOCUS_GAP_MS)) return reportBypass();
      focusedAt = Date.now();
      frame.current?.blur();
    }, CHECK_INTERVAL_MS);
    return () => clearInterval(timer);
  }, [frame, isBlocked]);
  return isBlocked;
}
