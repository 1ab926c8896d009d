import { getAppState, getLastInputInOtherTabs, onAppStateChange, onWindowInput } from '@/platform/app-state';
import { useAppLockStore } from '@/store/app-lock-store';
import { isInCall, useCallStore } from '@/store/call-store';
import { isOver } from '@/tools/is-over';
import { combineCleanups } from '@/tools/listeners';

const RELOCK_AFTER_MS = 180_000;
const SLEEP_CHECK_INTERVAL_MS = 30_000;

/** Locks the app when the user returns after a while. An absence in a call counts from the call's end. */
export function startAutoLock(): () => void {
  let appState = getAppState();
  let leftAt = appState === 'background' ? Date.now() : null;
  let leftInCall = false;
  let lastAwakeAt = Date.now();
  const lockIfAwaySince = (since: number) => {
    const { changedAt, lock } = useAppLockStore.getState();
    // A user who was just active in another tab, or entered the PIN there, was not away.
    const lastActiveTimes = [since, changedAt, getLastInputInOtherTabs()];
    if (lastActiveTimes.every((time) => isOver(time, RELOCK_AFTER_MS))) lock();
  };
  // Some browsers report only afterwards, or not at all, that a laptop was asleep with the app in front. The
  // only sign is that the clock has jumped ahead.
  const checkForSleep = () => {
    const hasSlept = Date.now() > lastAwakeAt; // otherwise the clock was set back
    if (appState === 'active' && hasSlept && !isInCall()) lockIfAwaySince(lastAwakeAt);
    lastAwakeAt = Date.now();
  };
  const sleepTimer = setInterval(checkForSleep, SLEEP_CHECK_INTERVAL_MS);
  return combineCleanups(
    () => clearInterval(sleepTimer),
    onWindowInput(checkForSleep),
    useCallStore.subscribe((call) => {
      if (!leftInCall || isInCall(call)) return;
      leftInCall = false; // a later call in the background does not count as presence
      leftAt = Date.now();
    }),
    onAppStateChange((state) => {
      checkForSleep();
      appState = state;
      if (state === 'background') {
        leftInCall = isInCall();
        leftAt = leftInCall ? null : Date.now();
      }
      if (state !== 'active') return;
      if (leftAt !== null) lockIfAwaySince(leftAt);
      leftAt = null;
      leftInCall = false;
    }),
  );
}
