import { expect, test, vi } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { useAppLockStore } from '@/store/app-lock-store';
import { useCallStore } from '@/store/call-store';
import { startAutoLock } from './auto-lock';

const MINUTE_MS = 60_000;
/** A number lets that many milliseconds pass. */
type Step = 'leave' | 'call' | 'hang up' | 'come back' | 'sleep' | 'enter PIN' | 'set clock back' | number;

test.each<[string, boolean, Step[]]>([
  ['the user was away for two minutes', false, ['leave', 2 * MINUTE_MS, 'come back']],
  ['the user was away for three minutes', true, ['leave', 3 * MINUTE_MS, 'come back']],
  ['the user is still on a call', false, ['call', 'leave', 10 * MINUTE_MS, 'come back']],
  [
    'the user was on a call until a minute ago',
    false,
    ['call', 'leave', 10 * MINUTE_MS, 'hang up', MINUTE_MS, 'come back'],
  ],
  [
    'the user was on a call until three minutes ago',
    true,
    ['call', 'leave', MINUTE_MS, 'hang up', 3 * MINUTE_MS, 'come back'],
  ],
  ['a call comes in while the user is away', true, ['leave', 3 * MINUTE_MS, 'call', 'come back']],
  [
    'the clock was set back before the user left',
    true,
    ['enter PIN', 'set clock back', 'leave', 3 * MINUTE_MS, 'come back'],
  ],
  [
    'the clock was set back while the user was away',
    true,
    ['leave', 'enter PIN', 'set clock back', 'come back'],
  ],
  [
    'another call comes in three minutes after the first',
    true,
    ['call', 'leave', 'hang up', 3 * MINUTE_MS, 'call', 'come back'],
  ],
  ['the laptop slept in front of the user', true, [MINUTE_MS, 'sleep', MINUTE_MS]],
  [
    'the browser reports only after the sleep that the user left',
    true,
    [MINUTE_MS, 'sleep', 'leave', 'come back'],
  ],
  ['the user is present but idle', false, [10 * MINUTE_MS]],
  ['the clock is set back in front of the user', false, [MINUTE_MS, 'set clock back', MINUTE_MS]],
  ['the clock is set forward during a call', false, ['call', 'sleep', MINUTE_MS]],
])('when %s, the app locks: %s', (_, isLocked, steps) => {
  vi.useFakeTimers();
  useAppLockStore.setState({ pinEnabled: true, locked: false, changedAt: 0 });
  useCallStore.getState().reset();
  const stop = startAutoLock();
  for (const step of steps) {
    if (typeof step === 'number') vi.advanceTimersByTime(step);
    else if (step === 'sleep') vi.setSystemTime(Date.now() + 3 * MINUTE_MS);
    else if (step === 'enter PIN') useAppLockStore.getState().unlock();
    else if (step === 'set clock back') vi.setSystemTime(Date.now() - 60 * MINUTE_MS);
    else if (step === 'call') useCallStore.getState().set({ phase: 'active' });
    else if (step === 'hang up') useCallStore.getState().set({ phase: 'ended' });
    else setAppStateForTest(step === 'leave' ? 'background' : 'active');
  }
  expect(useAppLockStore.getState().locked).toBe(isLocked);
  stop();
  vi.useRealTimers();
});
