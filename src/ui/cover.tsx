import { createContext, type ReactNode, useContext, useEffect, useEffectEvent, useRef } from 'react';
import { createStackStore, useStackEntry } from './stack-store';

/** Everything that currently fills the whole window. */
const useCovers = createStackStore();

/** The innermost cover around a component; null on the page itself. */
const CoverContext = createContext<object | null>(null);

/** Wraps something that fills the whole window and hides everything outside of it. */
export function Cover({ children }: { children?: ReactNode }) {
  return <CoverContext value={useStackEntry(useCovers)}>{children}</CoverContext>;
}

/** Never on top of the stack, so whatever is inside counts as covered. */
const COVERED = {};

/** Wraps a screen that another one may cover, or a part of it that may be out of view. */
export function CoverableArea({ isCovered, children }: { isCovered: boolean; children: ReactNode }) {
  const cover = useContext(CoverContext);
  return <CoverContext value={isCovered ? COVERED : cover}>{children}</CoverContext>;
}

/**
 * Returns whether the component cannot be seen: another screen, window or viewer covers it, or it is out of
 * view.
 */
export function useIsCovered(): boolean {
  const cover = useContext(CoverContext);
  return useCovers(({ entries }) => (entries.at(-1) ?? null) !== cover);
}

/** Returns whether another screen was opened over the component's screen, or instead of it. */
export const useHasLeftScreen = () => useContext(CoverContext) === COVERED;

/**
 * Closes whatever is open over a screen when the user leaves it in any way. A viewer that covers the screen
 * changes nothing.
 */
export function useCloseOnLeave(isOpen: boolean, close: () => void) {
  const hasLeft = useHasLeftScreen();
  const hadLeft = useRef(hasLeft);
  const closeNow = useEffectEvent(close);
  useEffect(() => {
    if (isOpen && hasLeft && !hadLeft.current) closeNow();
    hadLeft.current = hasLeft;
  }, [isOpen, hasLeft]);
}
