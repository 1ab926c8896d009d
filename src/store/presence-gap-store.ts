import { create } from 'zustand';
import { serverNow } from '@/core/clock';
import { getAppState, onAppStateChange } from '@/platform/app-state';
import { isOnline, onNetworkChange } from '@/platform/network';
import { onChannelEvent, onServerEventAlways } from '@/session/server-events';

/**
 * How long presence must go unreported, with the app in the foreground, before online users are shown as
 * offline. After most breaks, including a server restart, the channel reconnects sooner.
 */
const GAP_DELAY_MS = 30_000;

/** The channel is reporting who comes online and goes offline. */
let isReporting = false;
/** When the channel last reported presence, by the server's clock; 0 before the first snapshot. */
let reportedAt = 0;
/** The device notices a lost network immediately, the channel up to a minute later. */
let isNetworkLost = false;
let timer: ReturnType<typeof setTimeout> | undefined;

/**
 * Since when presence is no longer reported, null while it is. Also stays null during short breaks and the
 * first moments after a start. Until the next snapshot, users are then shown as last known, which is right
 * for most of them.
 */
export const usePresenceGapStore = create<{ since: number | null }>()(() => ({
  since: isOnline() ? null : reportedAt,
}));

const isGap = () => !isReporting || isNetworkLost;

const show = () => usePresenceGapStore.setState({ since: isGap() ? reportedAt : null });

function update() {
  if (isGap() && getAppState() === 'active') {
    const hasStartedOffline = reportedAt === 0 && !isOnline();
    if (hasStartedOffline) show();
    else timer ??= setTimeout(show, GAP_DELAY_MS);
    return;
  }
  clearTimeout(timer);
  timer = undefined;
  if (!isGap()) show();
}

function handleReport() {
  isNetworkLost = false; // some devices are wrong about their network, or reach a nearby server without one
  reportedAt = serverNow();
  update();
}

// Keeps `reportedAt` current: a computer that wakes up notices hours late that its channel was lost.
onChannelEvent('alive', () => {
  if (isReporting) handleReport();
});
onChannelEvent('interrupted', () => {
  isReporting = false;
  update();
});
// Each connection starts with a snapshot, also behind the decoy PIN. Only background connections receive none
// of these events.
for (const event of ['presence.snapshot', 'presence.online', 'presence.offline'] as const) {
  onServerEventAlways(event, () => {
    isReporting = true;
    handleReport();
  });
}
onNetworkChange((hasNetwork) => {
  isNetworkLost = !hasNetwork;
  update();
});
onAppStateChange(update);
