import { useLayoutEffect, useState } from 'react';
import { create } from 'zustand';

/** Creates a stack of things that cover one another, topmost last. Create one for each kind, in a module. */
export const createStackStore = () => create<{ entries: object[] }>(() => ({ entries: [] }));

/** Puts the component on top of the stack while it is mounted and `isActive`. */
export function useStackEntry(useStack: ReturnType<typeof createStackStore>, isActive = true): object {
  const [entry] = useState(() => ({}));
  useLayoutEffect(() => {
    if (!isActive) return;
    useStack.setState(({ entries }) => ({ entries: [...entries, entry] }));
    return () =>
      useStack.setState(({ entries }) => ({ entries: entries.filter((other) => other !== entry) }));
  }, [useStack, entry, isActive]);
  return entry;
}
