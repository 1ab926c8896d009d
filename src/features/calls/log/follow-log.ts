import { getAppState, onAppStateChange } from '@/platform/app-state';
import { useCallsStore } from '@/store/calls-store';
import { stopAll } from '@/tools/listeners';

/** While the log is in view: a call that is missed meanwhile counts as seen. */
export function followLog() {
  const { refresh, markSeen } = useCallsStore.getState();
  void refresh();
  void markSeen();
  const look = () => {
    if (useCallsStore.getState().missedBadgeCount > 0 && getAppState() === 'active') void markSeen();
  };
  return stopAll(
    useCallsStore.subscribe((now, before) => now.missedBadgeCount > before.missedBadgeCount && look()),
    onAppStateChange(look),
  );
}
