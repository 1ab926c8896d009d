import { useEffect } from 'react';

/**
 * A chat holds its route back only to slide out, but the router then has the browser ask before it closes or
 * reloads the page. Nothing would be lost, so nobody is asked.
 */
export function useNoLeavePrompt() {
  useEffect(() => {
    const keepQuiet = (event: Event) => event.stopImmediatePropagation();
    window.addEventListener('beforeunload', keepQuiet, { capture: true });
    return () => window.removeEventListener('beforeunload', keepQuiet, { capture: true });
  }, []);
}
