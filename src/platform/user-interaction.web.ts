import { useEffect, useState } from 'react';

/**
 * Returns whether the user has clicked or typed anything yet. Many pages are closed again without it, and do
 * not have to load what comes next.
 */
export function useHasInteracted(): boolean {
  const [hasInteracted, setHasInteracted] = useState(false);
  useEffect(() => {
    const controller = new AbortController();
    for (const event of ['focusin', 'input']) {
      // Autofill only triggers `input`.
      addEventListener(event, () => setHasInteracted(true), { once: true, signal: controller.signal });
    }
    return () => controller.abort();
  }, []);
  return hasInteracted;
}
