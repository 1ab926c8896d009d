import { afterEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setDecoyMode } from '@/core/current-account';
import { useAuthStore } from './auth-store';
import { useUnreadStore } from './unread-store';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test('the totals come from the latest request, and are cleared at sign-out', async () => {
  const responders: ((badgeCount: number) => void)[] = [];
  vi.stubGlobal(
    'fetch',
    () =>
      new Promise<Response>((resolve) => {
        responders.push((badgeCount) => resolve(new Response(JSON.stringify({ badgeCount }))));
      }),
  );
  const refresh = () => useUnreadStore.getState().refresh();
  const getBadge = () => useUnreadStore.getState().summary.badgeCount;
  await refresh();
  expect(responders).toHaveLength(0);

  setActiveAccountScope('anna');
  useAuthStore.setState({ status: 'authenticated' });
  const [first, later] = [refresh(), refresh()];
  await vi.waitFor(() => expect(responders).toHaveLength(3)); // the sign-in has sent a request, too
  responders[2]!(3);
  await later;
  responders[1]!(5);
  await first;
  expect(getBadge()).toBe(3);

  useAuthStore.setState({ status: 'unauthenticated' });
  setActiveAccountScope(null);
  expect(getBadge()).toBe(0);
});

test('the badge is requested again after the connection was lost for a moment', async () => {
  setActiveAccountScope('boris');
  useAuthStore.setState({ status: 'authenticated' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Network request failed')));
  await useUnreadStore.getState().refresh();
  vi.stubGlobal('fetch', async () => Response.json({ badgeCount: 4 }));
  await vi.advanceTimersByTimeAsync(5000);
  expect(useUnreadStore.getState().summary.badgeCount).toBe(4);
});

test('behind the decoy PIN the badge is not requested again', async () => {
  setActiveAccountScope('boris');
  useAuthStore.setState({ status: 'authenticated' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  setDecoyMode(true);
  await useUnreadStore.getState().refresh();
  const timerCount = vi.getTimerCount();
  setDecoyMode(false);
  expect(timerCount).toBe(0);
});
