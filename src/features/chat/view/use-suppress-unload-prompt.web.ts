import { useEffect } from 'react';
import { hasUnsavedWork } from '@/store/unsaved-work';

/**
 * Suppresses the browser's prompt before it closes or reloads the page, unless something would be lost. A
 * chat blocks its route only to slide out, but that makes the router enable the prompt.
 */
export function useSuppressUnloadPrompt() {
  useEffect(() => {
    const suppressPrompt = (event: Event) => {
      if (!hasUnsavedWork()) event.stopImmediatePropagation();
    };
    window.addEventListener('beforeunload', suppressPrompt, { capture: true });
    return () => window.removeEventListener('beforeunload', suppressPrompt, { capture: true });
  }, []);
}
