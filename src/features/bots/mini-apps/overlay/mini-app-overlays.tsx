import { useMiniAppStore } from '@/store/mini-app-store';
import { MiniAppLaunching } from './mini-app-launching';
import { MiniAppOverlay } from './mini-app-overlay';
import { PageFocusRelease } from './page-focus';

/** Every open mini app, and the one that is on its way. */
export function MiniAppOverlays() {
  // Always in the same order, whichever is in front: a page that moves in the document loads anew.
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
