import { useEffect } from 'react';
import { hasUnsavedWork } from '@/store/unsaved-work';

/**
 * Suppresses the browser's prompt before it closes or reloads the page, unless something would be lost. A
 * chat blocks its route only to slide out, but that makes the router enable the prompt.
 */
export function useSuppressUnloadPrompt() {
  useEffect(() => {
    const keepQuiet = (event: Event) => {
      if (!hasUnsavedWork()) event.stopImmediatePropagation();
    };
    window.addEventListener('beforeunload', keepQuiet, { capture: true });
    return () => window.removeEventListener('beforeunload', keepQuiet, { capture: true });
  }, []);
}
