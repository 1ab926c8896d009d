import { type RefObject, useEffect, useState } from 'react';

/**
 * For endless animations: lists render more than is visible, and each running animation keeps a processor
 * busy. Null until the browser has reported.
 */
export function useIsInView(view: RefObject<unknown>): boolean | null {
  const [isInView, setInView] = useState<boolean | null>(null);
  useEffect(() => {
    const observer = new IntersectionObserver((changes) => setInView(changes.at(-1)!.isIntersecting));
    observer.observe(view.current as Element);
    return () => observer.disconnect();
  }, [view]);
  return isInView;
}
