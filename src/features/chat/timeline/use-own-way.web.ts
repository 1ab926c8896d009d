import { useEffect, useRef, useState } from 'react';
import { timeLeft } from '@/tools/is-over';
import type { EntryPlace } from './timeline-list-types';

/** For so long the list is put back to its place whenever a real height replaces an estimate. */
const SETTLE_MS = 250;
/** Longer while a chat opens: the history around the place may still be loading, or be drawn for the first time. */
const START_SETTLES_MS = 4000;

export type ListPlace = EntryPlace | 'end';

/**
 * Where the list goes by itself until the reader moves it: it is held at a place until everything in view has its height,
 * or glides to its end. `put` answers whether the place is there yet.
 */
export function useOwnWay(start: EntryPlace | null, put: (place: ListPlace) => boolean) {
  const way = useRef<ListPlace | 'gliding' | null>(start ?? 'end');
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
    /** Again after each change: the place can be asked for before its entry is there. */
    settle,
    holdAt(place: ListPlace) {
      go(place);
      settle();
    },
    glide: () => go('gliding'),
  };
}
