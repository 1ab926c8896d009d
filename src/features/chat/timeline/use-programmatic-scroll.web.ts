import { useEffect, useRef, useState } from 'react';
import { timeLeft } from '@/tools/is-over';
import type { EntryPosition } from './timeline-list-types';

/** For this long, the list returns to its position whenever a real height replaces an estimate. */
const SETTLE_MS = 250;
/** Longer while a chat opens: the history around the position may still be loading or rendering. */
const START_SETTLES_MS = 4000;

export type ListPosition = EntryPosition | 'end';

/**
 * Controls the list's scrolling until the user moves it: holds a position until everything in view has its
 * height, or scrolls smoothly to the end. `put` returns whether the position exists yet.
 */
export function useProgrammaticScroll(start: EntryPosition | null, put: (place: ListPosition) => boolean) {
  const way = useRef<ListPosition | 'gliding' | null>(start ?? 'end');
  const settled = useRef<ReturnType<typeof setTimeout>>(undefined);
  const [openedAt] = useState(Date.now);
  useEffect(() => () => clearTimeout(settled.current), []);

  const heldAt = () => (way.current === 'gliding' ? null : way.current);
  const go = (next: typeof way.current) => {
    clearTimeout(settled.current);
    settled.current = undefined;
    way.current = next;
  };
  const letGo = () => go(null);
  const settle = () => {
    const place = heldAt();
    if (!place || !put(place)) return;
    const opens = place === 'end' ? 0 : timeLeft(openedAt, START_SETTLES_MS);
    settled.current ??= setTimeout(letGo, Math.max(SETTLE_MS, opens));
  };
  return {
    heldAt,
    isGliding: () => way.current === 'gliding',
    letGo,
    /** Called again after each change: a position can be requested before its entry exists. */
    settle,
    holdAt(place: ListPosition) {
      go(place);
      settle();
    },
    glide: () => go('gliding'),
  };
}
