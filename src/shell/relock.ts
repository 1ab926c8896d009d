import { getAppState, lastInputElsewhere, onAppStateChange } from '@/platform/app-state';
import { useAppLockStore } from '@/store/app-lock-store';
import { isInCall, useCallStore } from '@/store/call-store';
import { isOver } from '@/tools/is-over';
import { stopAll } from '@/tools/listeners';

const RELOCK_AFTER_MS = 180_000;

/** Locks the app for whoever comes back after a while. Who talks is not away: his absence begins when the call ends. */
export function lockAfterAbsence(): () => void {
  let leftAt = getAppState() === 'background' ? Date.now() : null;
  let leftInCall = false;
  return stopAll(
    useCallStore.subscribe((call) => {
      if (!leftInCall || isInCall(call)) return;
      leftInCall = false; // a later call in the background does not count as presence
      leftAt = Date.now();
    }),
    onAppStateChange((state) => {
      if (state === 'background') {
        leftInCall = isInCall();
        leftAt = leftInCall ? null : Date.now();
      }
      if (state !== 'active') return;
      const { changedAt, lock } = useAppLockStore.getState();
      // Whoever has just used another tab, or given the PIN there, was not away.
      const isAway = (since: number) => isOver(since, RELOCK_AFTER_MS);
      if (leftAt !== null && [leftAt, changedAt, lastInputElsewhere()].every(isAway)) lock();
      leftAt = null;
      leftInCall = false;
    }),
  );
}
