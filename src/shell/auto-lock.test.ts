import { expect, test, vi } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { useAppLockStore } from '@/store/app-lock-store';
import { useCallStore } from '@/store/call-store';
import { startAutoLock } from './auto-lock';

const MINUTE = 60_000;
type Step =
  'leave' | 'call' | 'hang up' | 'come back' | 'sleep' | 'PIN, clock put back' | 'clock put back' | number;

test.each<[string, Step[], boolean]>([
  ['the user was away for two minutes', ['leave', 2 * MINUTE, 'come back'], false],
  ['the user was away for three minutes', ['leave', 3 * MINUTE, 'come back'], true],
  ['the user is still on a call', ['call', 'leave', 10 * MINUTE, 'come back'], false],
  [
    'the user was on a call until a minute ago',
    ['call', 'leave', 10 * MINUTE, 'hang up', MINUTE, 'come back'],
    false,
  ],
  [
    'the user was on a call until three minutes ago',
    ['call', 'leave', MINUTE, 'hang up', 3 * MINUTE, 'come back'],
    true,
  ],
  ['a call comes in while the user is away', ['leave', 3 * MINUTE, 'call', 'come back'], true],
  [
    'the clock was set back before the user left',
    ['PIN, clock put back', 'leave', 3 * MINUTE, 'come back'],
    true,
  ],
  ['the clock was set back while the user was away', ['leave', 'PIN, clock put back', 'come back'], true],
  [
    'another call comes in three minutes after the first',
    ['call', 'leave', 'hang up', 3 * MINUTE, 'call', 'come back'],
    true,
  ],
  ['the laptop slept in front of the user', [MINUTE, 'sleep', MINUTE], true],
  [
    'the browser reports only after the sleep that the user left',
    [MINUTE, 'sleep', 'leave', 'come back'],
    true,
  ],
  ['the user is present but idle', [10 * MINUTE], false],
  ['the clock is set back in front of the user', [MINUTE, 'clock put back', MINUTE], false],
  ['the clock is set forward during a call', ['call', 'sleep', MINUTE], false],
])('whether the app locks when %s: %j', (_, steps, isLocked) => {
  vi.useFakeTimers();
  useAppLockStore.setState({ pinEnabled: true, locked: false, changedAt: 0 });
  useCallStore.getState().reset();
  const stop = startAutoLock();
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
