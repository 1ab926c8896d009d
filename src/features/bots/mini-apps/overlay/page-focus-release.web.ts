import { useEffect } from 'react';
import { setMiniAppFocusReleaser } from '@/store/mini-app-store';

/** Takes the focus from a page that leaves the foreground. Otherwise the app would receive no key events. */
export function PageFocusRelease() {
  useEffect(() => {
    setMiniAppFocusReleaser(() => {
      if (document.activeElement instanceof HTMLIFrameElement) document.activeElement.blur();
    });
    return () => setMiniAppFocusReleaser(null);
  }, []);
  return null;
}
