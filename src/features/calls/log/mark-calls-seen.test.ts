import { expect, test } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { useCallsStore } from '@/store/calls-store';
import { markCallsSeenWhileVisible } from './mark-calls-seen';

test('a call missed while the log is open leaves no badge, unless the app is in the background', () => {
  useCallsStore.setState({ markSeen: async () => useCallsStore.setState({ missedBadgeCount: 0 }) });
  const miss = () => useCallsStore.setState({ missedBadgeCount: 1 });
  const badge = () => useCallsStore.getState().missedBadgeCount;
  const closeLog = markCallsSeenWhileVisible();
  miss();
  expect(badge()).toBe(0);
  setAppStateForTest('background');
  miss();
  expect(badge()).toBe(1);
  setAppStateForTest('active');
  expect(badge()).toBe(0);
  closeLog();
  miss();
  expect(badge()).toBe(1);
});
