import { getAppState, getLastInputInOtherTabs, onAppStateChange, onWindowInput } from '@/platform/app-state';
import { useAppLockStore } from '@/store/app-lock-store';
import { isInCall, useCallStore } from '@/store/call-store';
import { isOver } from '@/tools/is-over';
import { combineCleanups } from '@/tools/listeners';

const RELOCK_AFTER_MS = 180_000;
const AWAKE_CHECK_MS = 30_000;

/** Locks the app when the user returns after a while. An absence in a call counts from the call's end. */
export function startAutoLock(): () => void {
  let shown = getAppState();
  let leftAt = shown === 'background' ? Date.now() : null;
  let leftInCall = false;
  let awakeAt = Date.now();
  const lockIfAwaySince = (since: number) => {
    const { changedAt, lock } = useAppLockStore.getState();
    // A user who was just active in another tab, or entered the PIN there, was not away.
    if ([since, changedAt, getLastInputInOtherTabs()].every((time) => isOver(time, RELOCK_AFTER_MS))) lock();
  };
  // Some browsers report only afterwards, or not at all, that a laptop was asleep with the app in front. The
  // only sign is that the clock has jumped ahead.
  const noticeSleep = () => {
    const hasSlept = Date.now() > awakeAt; // otherwise the clock was set back
    if (shown === 'active' && hasSlept && !isInCall()) lockIfAwaySince(awakeAt);
    awakeAt = Date.now();
  };
  const awakeCheck = setInterval(noticeSleep, AWAKE_CHECK_MS);
  return combineCleanups(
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
