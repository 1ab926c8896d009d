import { useEffect } from 'react';
import { setMiniAppFocusReleaser } from '@/store/mini-app-store';

/** A frame keeps the focus when it leaves the foreground, and the app would receive no key events. */
export function PageFocusRelease() {
  useEffect(() => {
    setMiniAppFocusReleaser(() => {
      if (document.activeElement instanceof HTMLIFrameElement) document.activeElement.blur();
    });
    return () => setMiniAppFocusReleaser(null);
  }, []);
  return null;
}
