import { useEffect } from 'react';
import { onNavigationBarShown, setNavigationBarHidden } from '@/platform/navigation-bar';

const HIDE_DELAY_MS = 7000;

/** Hides the system navigation bar in a foreground mini app. Users can bring it back briefly. */
export function useNavigationBar(isInFront: boolean, isAlwaysVisible: boolean) {
  useEffect(() => {
    if (!isInFront) return; // the mini app in front controls the bar
    setNavigationBarHidden(!isAlwaysVisible);
    if (isAlwaysVisible) return;
    let timer: ReturnType<typeof setTimeout>;
    const unsubscribe = onNavigationBarShown(() => {
      clearTimeout(timer);
      setNavigationBarHidden(false);
      timer = setTimeout(() => setNavigationBarHidden(true), HIDE_DELAY_MS);
    });
    return () => {
      unsubscribe();
      clearTimeout(timer);
      setNavigationBarHidden(false);
    };
  }, [isInFront, isAlwaysVisible]);
}
