import { useEffect } from 'react';
import { setMiniAppFocusReleaser } from '@/store/mini-app-store';

/** A frame keeps the keyboard when it leaves the front: the app would hear no key. */
export function PageFocusRelease() {
  useEffect(() => {
    setMiniAppFocusReleaser(() => {
      if (document.activeElement instanceof HTMLIFrameElement) document.activeElement.blur();
    });
    return () => setMiniAppFocusReleaser(null);
  }, []);
  return null;
}
