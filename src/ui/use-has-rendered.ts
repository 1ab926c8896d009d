import { startTransition, useEffect, useState } from 'react';

/**
 * Returns false on the first render, and true right after. A screen that is rendered before it opens starts
 * with only its first part.
 */
export function useHasRendered(): boolean {
  const [isShown, setShown] = useState(false);
  useEffect(() => startTransition(() => setShown(true)), []);
  return isShown;
}
