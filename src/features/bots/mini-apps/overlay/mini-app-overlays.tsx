import { useMiniAppStore } from '@/store/mini-app-store';
import { MiniAppLaunching } from './mini-app-launching';
import { MiniAppOverlay } from './mini-app-overlay';
import { PageFocusRelease } from './page-focus-release';

/** All open mini apps, and the one being launched. */
export function MiniAppOverlays() {
  // Always in the same order, whichever is in front: a page that moves in the document reloads.
  // Joined to a string, because a selector that returns a new array would re-render forever.
  const sessionIds = useMiniAppStore(({ entries }) =>
    entries
      .map(({ session }) => session.sessionId)
      .sort()
      .join(),
  );
  return (
    <>
      {sessionIds ? <PageFocusRelease /> : null}
      {sessionIds
        ? sessionIds.split(',').map((sessionId) => <MiniAppOverlay key={sessionId} sessionId={sessionId} />)
        : null}
      <MiniAppLaunching />
    </>
  );
}
