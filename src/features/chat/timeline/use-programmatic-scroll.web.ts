import { useEffect, useRef, useState } from 'react';
import { timeLeft } from '@/tools/is-over';
import type { EntryPosition } from './timeline-list-types';

/** For this long, the list returns to its position whenever a real height replaces an estimate. */
const SETTLE_MS = 250;
/** Longer while a chat opens: the history around the position may still be loading or rendering. */
const OPENING_SETTLE_MS = 4000;

export type ListPosition = EntryPosition | 'end';

/**
 * Controls the list's scrolling until the user moves it: holds a position until everything in view has its
 * height, or scrolls smoothly to the end. `scrollToPosition` returns whether the position exists yet.
 */
export function useProgrammaticScroll(
  start: EntryPosition | null,
  scrollToPosition: (position: ListPosition) => boolean,
) {
  const target = useRef<ListPosition | 'smooth' | null>(start ?? 'end');
  const settleTimer = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [openedAt] = useState(Date.now);
  useEffect(() => () => clearTimeout(settleTimer.current), []);

  const getHeldPosition = () => (target.current === 'smooth' ? null : target.current);
  const setTarget = (next: typeof target.current) => {
    clearTimeout(settleTimer.current);
    settleTimer.current = undefined;
    target.current = next;
  };
  const release = () => setTarget(null);
  const settle = () => {
    const position = getHeldPosition();
    if (!position || !scrollToPosition(position)) return;
    const openingTimeLeft = position === 'end' ? 0 : timeLeft(openedAt, OPENING_SETTLE_MS);
    settleTimer.current ??= setTimeout(release, Math.max(SETTLE_MS, openingTimeLeft));
  };
  return {
    getHeldPosition,
    isScrollingSmoothly: () => target.current === 'smooth',
    release,
    /** Called again after each change: a position can be requested before its entry exists. */
    settle,
    holdPosition(position: ListPosition) {
      setTarget(position);
      settle();
    },
    startSmoothScroll: () => setTarget('smooth'),
  };
}
