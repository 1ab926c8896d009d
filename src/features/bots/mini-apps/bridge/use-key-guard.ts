import { type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { useAppLockStore } from '@/store/app-lock-store';

/**
 * A page in a frame can take the focus at any time, and with it what is typed into the app, the PIN included. Only one
 * that is not drawn cannot. That costs it its layout, so out of view it is done to those only that have tried. True
 * while the page must not be drawn.
 */
export function useKeyGuard(frame: RefObject<HTMLIFrameElement | null>, isHidden: boolean): boolean {
  const isLocked = useAppLockStore((state) => state.locked);
  const [hasTried, setTried] = useState(false);
  const takeBack = useEffectEvent((former: EventTarget | null) => {
    if (!isHidden || document.activeElement !== frame.current) return;
    setTried(true);
    frame.current?.blur();
    if (former instanceof HTMLElement) former.focus({ preventScroll: true });
  });
  useEffect(() => {
    let former: EventTarget | null = null;
    const remember = ({ target }: FocusEvent) => {
      former = target;
      setTimeout(() => {
        former = null;
      });
    };
    // At once, the frame would lose the focus but keep the keys.
    const leave = () => void setTimeout(takeBack, 0, former);
    document.addEventListener('focusout', remember);
    window.addEventListener('blur', leave);
    return () => {
      document.removeEventListener('focusout', remember);
      window.removeEventListener('blur', leave);
    };
  }, []);
  return isLocked || (hasTried && isHidden);
}
