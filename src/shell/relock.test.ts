import { expect, test, vi } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { useAppLockStore } from '@/store/app-lock-store';
import { useCallStore } from '@/store/call-store';
import { lockAfterAbsence } from './relock';

const MINUTE = 60_000;
type Step =
  'leave' | 'call' | 'hang up' | 'come back' | 'sleep' | 'PIN, clock put back' | 'clock put back' | number;

test.each<[string, Step[], boolean]>([
  ['somebody was away for two minutes', ['leave', 2 * MINUTE, 'come back'], false],
  ['for three', ['leave', 3 * MINUTE, 'come back'], true],
  ['he talks on', ['call', 'leave', 10 * MINUTE, 'come back'], false],
  ['he has talked until now', ['call', 'leave', 10 * MINUTE, 'hang up', MINUTE, 'come back'], false],
  ['he has talked long ago', ['call', 'leave', MINUTE, 'hang up', 3 * MINUTE, 'come back'], true],
  ['a call comes in while he is away', ['leave', 3 * MINUTE, 'call', 'come back'], true],
  ['his clock was ahead', ['PIN, clock put back', 'leave', 3 * MINUTE, 'come back'], true],
  ['his clock was ahead until now', ['leave', 'PIN, clock put back', 'come back'], true],
  ['another one comes in', ['call', 'leave', 'hang up', 3 * MINUTE, 'call', 'come back'], true],
  ['his laptop slept in front of him', [MINUTE, 'sleep', MINUTE], true],
  ['its browser tells only afterwards that he left', [MINUTE, 'sleep', 'leave', 'come back'], true],
  ['he only does nothing there', [10 * MINUTE], false],
  ['his clock is put back before his eyes', [MINUTE, 'clock put back', MINUTE], false],
  ['he talks as the clock is set', ['call', 'sleep', MINUTE], false],
])('locking after an absence when %s: %j', (_, steps, isLocked) => {
  vi.useFakeTimers();
  useAppLockStore.setState({ pinEnabled: true, locked: false, changedAt: 0 });
  useCallStore.getState().reset();
  const stop = lockAfterAbsence();
  for (const step of steps) {
    if (typeof step === 'number') vi.advanceTimersByTime(step);
    else if (step === 'sleep') vi.setSystemTime(Date.now() + 3 * MINUTE);
    else if (step === 'PIN, clock put back' || step === 'clock put back') {
      if (step !== 'clock put back') useAppLockStore.getState().unlock();
      vi.setSystemTime(Date.now() - 60 * MINUTE);
    } else if (step === 'call') useCallStore.getState().set({ phase: 'active' });
    else if (step === 'hang up') useCallStore.getState().set({ phase: 'ended' });
    else setAppStateForTest(step === 'leave' ? 'background' : 'active');
  }
  expect(useAppLockStore.getState().locked).toBe(isLocked);
  stop();
  vi.useRealTimers();
});
