import { type RefObject, useEffect, useState } from 'react';

/**
 * For what moves without an end: lists draw more than is in view, and each that plays keeps a processor busy. Null until
 * the browser has told.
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
