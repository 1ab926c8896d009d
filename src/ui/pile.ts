import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

/** What lies over one another, the topmost last. Make one for each kind, in a module. */
export const createPile = () => create<{ pile: object[] }>(() => ({ pile: [] }));

/** Lies on top of the pile from now on, or from when `isThere`, and as long as what draws it. */
export function useOnTop(usePile: ReturnType<typeof createPile>, isThere = true): object {
  const [own] = useState(() => ({}));
  useLayoutEffect(() => {
    if (!isThere) return;
    usePile.setState(({ pile }) => ({ pile: [...pile, own] }));
    return () => usePile.setState(({ pile }) => ({ pile: pile.filter((other) => other !== own) }));
  }, [usePile, own, isThere]);
  return own;
}
