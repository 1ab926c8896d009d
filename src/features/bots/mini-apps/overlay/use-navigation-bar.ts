import { useEffect } from 'react';
import { onNavigationBarShown, setNavigationBarHidden } from '@/platform/navigation-bar';

const SHOWN_MS = 7000;

/** Hides the system navigation bar in a foreground mini app. Users can bring it back briefly. */
export function useNavigationBar(isInFront: boolean, keepsOpen: boolean) {
  useEffect(() => {
    if (!isInFront) return; // another mini app may be in front
    setNavigationBarHidden(!keepsOpen);
    if (keepsOpen) return;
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
  }, [isInFront, keepsOpen]);
}
