import { createContext, type ReactNode, useContext, useEffect, useEffectEvent, useRef } from 'react';
import { createPile, useOnTop } from './pile';

/** What fills the whole window now. */
const useCovers = createPile();

/** The innermost around what is drawn; null on the page itself. */
const CoverContext = createContext<object | null>(null);

/** Around what fills the whole window: nothing outside of it can be seen meanwhile. */
export function Cover({ children }: { children?: ReactNode }) {
  return <CoverContext value={useOnTop(useCovers)}>{children}</CoverContext>;
}

const NEVER_ON_TOP = {};

/** Around a screen that another one may cover, or a part of it that may be out of sight. */
export function Covered({ isCovered, children }: { isCovered: boolean; children: ReactNode }) {
  const around = useContext(CoverContext);
  return <CoverContext value={isCovered ? NEVER_ON_TOP : around}>{children}</CoverContext>;
}

/** Whether what draws this cannot be seen: another screen, window or viewer hides it, or it has left its own. */
export function useIsCovered(): boolean {
  const around = useContext(CoverContext);
  return useCovers(({ pile }) => (pile.at(-1) ?? null) !== around);
}

/** Whether another screen was opened in place of the one that draws this, or over it. */
export const useIsLeft = () => useContext(CoverContext) === NEVER_ON_TOP;

/** Whatever is open over a screen closes when that is left, whichever way. A viewer that covers it leaves all as it is. */
export function useClosedWithScreen(isOpen: boolean, close: () => void) {
  const isLeft = useIsLeft();
  const wasLeft = useRef(isLeft);
  const closeNow = useEffectEvent(close);
  useEffect(() => {
    if (isOpen && isLeft && !wasLeft.current) closeNow();
    wasLeft.current = isLeft;
  }, [isOpen, isLeft]);
}
