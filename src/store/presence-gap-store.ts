import { create } from 'zustand';
import { serverNow } from '@/core/clock';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { isOnline, onNetworkChange } from '@/platform/network';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';

/** While somebody looks. After most breaks, a new start of the server among them, the channel is back sooner. */
const SHORT_BREAK_MS = 30_000;

/** The channel tells who comes and goes. */
let isTold = false;
/** By the server's clock, when it last did; 0 before the first snapshot. */
let toldAt = 0;
/** Of a network that is gone the device knows at once, the channel up to a minute later. */
let isCutOff = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Since when nobody tells who comes and goes, null while somebody does. For short breaks and the first moments of a start
 * it stays null, too: people are shown as they were last seen there, since most have not changed, and the others do so once.
 */
export const usePresenceGapStore = create<{ since: number | null }>()(() => ({
  since: isOnline() ? null : toldAt,
}));

const isGap = () => !isTold || isCutOff;

const show = () => usePresenceGapStore.setState({ since: isGap() ? toldAt : null });

function follow() {
  if (isGap() && getAppState() === 'active') {
    if (toldAt === 0 && !isOnline())
      show(); // a start without a network
    else timer ??= setTimeout(show, SHORT_BREAK_MS);
    return;
  }
  clearTimeout(timer);
  timer = undefined;
  if (!isGap()) show();
}

/** Some devices are wrong about their network, or reach a server that is near without one. */
function hear() {
  isCutOff = false;
  toldAt = serverNow();
  follow();
}

// A computer that wakes up hears hours later that its channel has broken.
onChannelEvent('alive', () => {
  if (isTold) hear();
});
onChannelEvent('interrupted', () => {
  isTold = false;
  follow();
});
// Connections begin with the first of them, also behind the decoy PIN; but for those in the background, which hear of nobody.
for (const event of ['presence.snapshot', 'presence.online', 'presence.offline'] as const) {
  onServerEventAlways(event, () => {
    isTold = true;
    hear();
  });
}
onNetworkChange((isNetworkThere) => {
  isCutOff = !isNetworkThere;
  follow();
});
onAppStateChange(follow);
