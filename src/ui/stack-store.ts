import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

/** Creates a stack of things that cover one another, topmost last. Create one for each kind, in a module. */
export const createStackStore = () => create<{ pile: object[] }>(() => ({ pile: [] }));

/** Puts the component on top of the stack while it is mounted and `isThere`. */
export function useStackEntry(usePile: ReturnType<typeof createStackStore>, isThere = true): object {
  const [own] = useState(() => ({}));
  useLayoutEffect(() => {
    if (!isThere) return;
    usePile.setState(({ pile }) => ({ pile: [...pile, own] }));
    return () => usePile.setState(({ pile }) => ({ pile: pile.filter((other) => other !== own) }));
  }, [usePile, own, isThere]);
  return own;
}
