import { startTransition, useEffect, useState } from 'react';

/**
 * Returns false on the first render, and true right after. A screen that is rendered before it opens starts
 * with only its first part.
 */
export function useHasRendered(): boolean {
  const [hasRendered, setHasRendered] = useState(false);
  useEffect(() => startTransition(() => setHasRendered(true)), []);
  return hasRendered;
}
