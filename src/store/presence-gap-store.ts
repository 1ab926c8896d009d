import { create } from 'zustand';
import { serverNow } from '@/core/clock';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { isOnline, onNetworkChange } from '@/platform/network';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';

/** While somebody looks. After most breaks the channel is back sooner, and so it is when the app returns to the front. */
const SHORT_BREAK_MS = 10_000;

/** By the server's clock; 0 before the first snapshot, null while the channel tells who comes and goes. */
let breakBegan: number | null = 0;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * The same, but for short breaks and the first moments of a start: people are shown as they were last seen there, since
 * most have not changed, and the others do so once.
 */
export const usePresenceGapStore = create<{ since: number | null }>()(() => ({
  since: isOnline() ? null : breakBegan,
}));

const show = () => usePresenceGapStore.setState({ since: breakBegan });

function follow() {
  if (breakBegan !== null && getAppState() === 'active') {
    if (breakBegan === 0 && !isOnline())
      show(); // a start without a network
    else timer ??= setTimeout(show, SHORT_BREAK_MS);
    return;
  }
  clearTimeout(timer);
  timer = undefined;
  if (breakBegan === null) show();
}

for (const event of ['interrupted', 'closed'] as const) {
  onChannelEvent(event, () => {
    breakBegan ??= serverNow();
    follow();
  });
}
// Each connection begins with one, also behind the decoy PIN; but for those in the background, which hear of nobody.
onServerEventAlways('presence.snapshot', () => {
  breakBegan = null;
  follow();
});
onNetworkChange(follow);
onAppStateChange(follow);
