import { getAppState, onAppStateChange } from '@/platform/app-state';
import { useCallsStore } from '@/store/calls-store';
import { stopAll } from '@/tools/listeners';

/** Marks missed calls as seen while the log is in view. */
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
