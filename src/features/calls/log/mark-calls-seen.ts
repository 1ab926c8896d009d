import { getAppState, onAppStateChange } from '@/platform/app-state';
import { useCallsStore } from '@/store/calls-store';
import { combineCleanups } from '@/tools/listeners';

/** Marks missed calls as seen while the log is in view. */
export function markCallsSeenWhileVisible() {
  const { refresh, markSeen } = useCallsStore.getState();
  void refresh();
  void markSeen();
  const markSeenIfActive = () => {
    if (useCallsStore.getState().missedBadgeCount > 0 && getAppState() === 'active') void markSeen();
  };
  return combineCleanups(
    useCallsStore.subscribe((current, previous) => {
      if (current.missedBadgeCount > previous.missedBadgeCount) markSeenIfActive();
    }),
    onAppStateChange(markSeenIfActive),
  );
}
