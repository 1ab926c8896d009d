import { getAppState, lastInputElsewhere, onAppStateChange, onWindowInput } from '@/platform/app-state';
import { useAppLockStore } from '@/store/app-lock-store';
import { isInCall, useCallStore } from '@/store/call-store';
import { isOver } from '@/tools/is-over';
import { stopAll } from '@/tools/listeners';

const RELOCK_AFTER_MS = 180_000;
const AWAKE_CHECK_MS = 30_000;

/** Locks the app for whoever comes back after a while. Who talks is not away: his absence begins when the call ends. */
export function lockAfterAbsence(): () => void {
  let shown = getAppState();
  let leftAt = shown === 'background' ? Date.now() : null;
  let leftInCall = false;
  let awakeAt = Date.now();
  const lockIfAwaySince = (since: number) => {
    const { changedAt, lock } = useAppLockStore.getState();
    // Whoever has just used another tab, or given the PIN there, was not away.
    if ([since, changedAt, lastInputElsewhere()].every((time) => isOver(time, RELOCK_AFTER_MS))) lock();
  };
  // Some browsers tell only afterwards, or not at all, that a laptop has slept with the app in front: only the time has
  // gone on without it.
  const noticeSleep = () => {
    const hasSlept = Date.now() > awakeAt; // else the clock was put back
    if (shown === 'active' && hasSlept && !isInCall()) lockIfAwaySince(awakeAt);
    awakeAt = Date.now();
  };
  const awakeCheck = setInterval(noticeSleep, AWAKE_CHECK_MS);
  return stopAll(
    () => clearInterval(awakeCheck),
    onWindowInput(noticeSleep),
    useCallStore.subscribe((call) => {
      if (!leftInCall || isInCall(call)) return;
      leftInCall = false; // a later call in the background does not count as presence
      leftAt = Date.now();
    }),
    onAppStateChange((state) => {
      noticeSleep();
      shown = state;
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
