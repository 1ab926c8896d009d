import { useEffect } from 'react';
import { hasUnsavedWork } from '@/store/unsaved-work';

/**
 * A chat holds its route back only to slide out, but the router then has the browser ask before it closes or
 * reloads the page. Nobody is asked where nothing would be lost.
 */
export function useNoLeavePrompt() {
  useEffect(() => {
    const keepQuiet = (event: Event) => {
      if (!hasUnsavedWork()) event.stopImmediatePropagation();
    };
    window.addEventListener('beforeunload', keepQuiet, { capture: true });
    return () => window.removeEventListener('beforeunload', keepQuiet, { capture: true });
  }, []);
}
