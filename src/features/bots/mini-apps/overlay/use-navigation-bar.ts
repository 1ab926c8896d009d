import { useEffect } from 'react';
import { onNavigationBarShown, setNavigationBarHidden } from '@/platform/navigation-bar';

const SHOWN_MS = 7000;

/** A mini app in front hides the system's bar; a user who brings it back has it for a moment. */
export function useNavigationBar(isInFront: boolean, stays: boolean) {
  useEffect(() => {
    if (!isInFront) return; // another mini app may be
    setNavigationBarHidden(!stays);
    if (stays) return;
    let timer: ReturnType<typeof setTimeout>;
    const stop = onNavigationBarShown(() => {
      clearTimeout(timer);
      setNavigationBarHidden(false);
      timer = setTimeout(() => setNavigationBarHidden(true), SHOWN_MS);
    });
    return () => {
      stop();
      clearTimeout(timer);
      setNavigationBarHidden(false);
    };
  }, [isInFront, stays]);
}
