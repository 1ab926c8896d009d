import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';
import { isOver } from '@/tools/is-over';

/** Too short to type two characters. */
const CHECK_INTERVAL_MS = 100;
/** Some games take the focus whenever their tab becomes visible, but not again within this time. */
const MIN_FOCUS_GAP_MS = 3000;

/**
 * Calls `check` as soon as a frame has taken the focus from our page, because a page could return it before the
 * next check. No event fires when the focus moves from one frame to another.
 */
function watchFocus(check: () => void): () => void {
  const timer = setInterval(check, CHECK_INTERVAL_MS);
  const handleBlur = () => void setTimeout(check); // during the event, the focus cannot be taken back
  window.addEventListener('blur', handleBlur);
  return () => {
    clearInterval(timer);
    window.removeEventListener('blur', handleBlur);
  };
}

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
    let previousElement = document.activeElement;
    return watchFocus(() => {
      const { activeElement } = document;
      if (activeElement !== frame.current) {
        previousElement = activeElement;
        return;
      }
      setStolenFocus(true);
      frame.current?.blur();
      if (previousElement instanceof HTMLElement) previousElement.focus({ preventScroll: true });
    });
  }, [frame, isHidden, hasStolenFocus]);

  const isBlocked = isLocked || (hasStolenFocus && isHidden);
  const reportBypass = useEffectEvent(onBypass);
  useEffect(() => {
    if (!isBlocked) return;
    let focusedAt = 0;
    return watchFocus(() => {
      if (document.activeElement !== frame.current) return;
      frame.current?.blur();
      if (!isOver(focusedAt, CHECK_INTERVAL_MS)) return; // several calls in a row count as one
      if (!isOver(focusedAt, MIN_FOCUS_GAP_MS)) return reportBypass();
      focusedAt = Date.now();
    });
  }, [frame, isBlocked]);
  return isBlocked;
}
