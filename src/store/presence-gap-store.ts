import { create } from 'zustand';
import { serverNow } from '@/core/clock';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { isOnline, onNetworkChange } from '@/platform/network';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';

/**
 * Counted while the app is in the foreground. After most breaks, including a server restart, the channel
 * reconnects sooner.
 */
const SHORT_BREAK_MS = 30_000;

/** The channel is reporting who comes online and goes offline. */
let isTold = false;
/** When it last did, by the server's clock; 0 before the first snapshot. */
let toldAt = 0;
/** The device notices a lost network immediately, the channel up to a minute later. */
let isCutOff = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Since when presence is no longer reported, null while it is. Also stays null during short breaks and the
 * first moments after a start: users are shown as last known, since most have not changed, and the others
 * then change only once.
 */
export const usePresenceGapStore = create<{ since: number | null }>()(() => ({
  since: isOnline() ? null : toldAt,
}));

const isGap = () => !isTold || isCutOff;

const show = () => usePresenceGapStore.setState({ since: isGap() ? toldAt : null });

function follow() {
  if (isGap() && getAppState() === 'active') {
    if (toldAt === 0 && !isOnline())
      show(); // started offline
    else timer ??= setTimeout(show, SHORT_BREAK_MS);
    return;
  }
  clearTimeout(timer);
  timer = undefined;
  if (!isGap()) show();
}

/** Some devices are wrong about their network, or reach a nearby server without one. */
function hear() {
  isCutOff = false;
  toldAt = serverNow();
  follow();
}

// A computer that wakes up notices hours late that its channel was lost.
onChannelEvent('alive', () => {
  if (isTold) hear();
});
onChannelEvent('interrupted', () => {
  isTold = false;
  follow();
});
// Connections start with the first of these events, also behind the decoy PIN. Only background connections
// receive none.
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
