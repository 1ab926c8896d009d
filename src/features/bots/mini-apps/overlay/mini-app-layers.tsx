import { MiniAppOverlays } from './mini-app-overlays';
import { MiniAppMinimizedBar } from './minimized-bar';

/** A sheet that is pulled out of the bar lies above it. */
export function MiniAppLayers() {
  return (
    <>
      <MiniAppMinimizedBar />
      <MiniAppOverlays />
    </>
  );
}
