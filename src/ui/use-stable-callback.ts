import { useCallback, useEffect, useRef } from 'react';

/** Returns a stable function that calls the latest handler: a new one causes no re-render or restart. */
export function useStableCallback<Args extends unknown[], Result>(
  handler: (...args: Args) => Result,
): (...args: Args) => Result {
  const latest = useRef(handler);
  useEffect(() => {
    latest.current = handler;
  });
  return useCallback((...args: Args) => latest.current(...args), []);
}
