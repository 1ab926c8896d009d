import { MiniAppOverlays } from './mini-app-overlays';
import { MiniAppMinimizedBar } from './minimized-bar';

/** The bar comes first, so that a sheet pulled up from it is above it. */
export function MiniAppLayers() {
  return (
    <>
      <MiniAppMinimizedBar />
      <MiniAppOverlays />
    </>
  );
}
