import { useCallback, useEffect, useRef } from 'react';

/** A handler that stays the same, so that nothing is drawn or begun anew for it, and calls the newest one. */
export function useLatest<Args extends unknown[], Result>(
  handler: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}
