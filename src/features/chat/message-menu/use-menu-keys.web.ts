import { useEffect, useRef } from 'react';
import type { MenuRef } from './use-menu-keys';

const STEPS: Record<string, number> = { ArrowDown: 1, ArrowUp: -1 };

/** The arrows walk through the menu; when it closes the focus is back where it was. */
export function useMenuKeys(): MenuRef {
  const ref: MenuRef = useRef(null);
  useEffect(() => {
    const menu = ref.current as unknown as HTMLElement | null;
    if (!menu) return;
    const before = document.activeElement;
    const walk = (event: KeyboardEvent) => {
      const step = STEPS[event.key];
      if (!step) return;
      event.preventDefault();
      const items = [...menu.querySelectorAll<HTMLElement>('[role="menuitem"]')];
      const at = items.indexOf(document.activeElement as HTMLElement);
      const next = at < 0 && step < 0 ? items.length - 1 : (at + step + items.length) % items.length;
      items[next]?.focus();
    };
    menu.tabIndex = -1;
    menu.focus({ preventScroll: true });
    menu.addEventListener('keydown', walk);
    return () => {
      // What the menu has started may have taken the focus already.
      if (document.activeElement !== document.body && !menu.contains(document.activeElement)) return;
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, []);
  return ref;
}
