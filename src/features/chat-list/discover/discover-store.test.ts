import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { useDiscoverStore } from './discover-store';

const entries = new Map<string, string>();
const botIds = Array.from({ length: 12 }, (_, index) => `bot-${index}`);
const requested = vi.fn<(path: string) => void>();

vi.mock('expo-router', () => ({ router: {} }));
vi.mock('@/platform/secure-store', async (original) => ({
  ...(await original<object>()),
  getItemSync: (name: string) => entries.get(name) ?? null,
  setItem: async (name: string, text: string) => void entries.set(name, text),
}));

const countBotRequests = () => requested.mock.calls.filter(([path]) => path.includes('bots')).length;
const shownIds = () => useDiscoverStore.getState().items.map(({ id }) => id);
const load = () => useDiscoverStore.getState().load();
const wait = (minutes: number) => vi.setSystemTime(Date.now() + minutes * 60_000);

function restart() {
  setActiveAccountScope(null);
  setActiveAccountScope('anna');
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] });
  entries.clear();
  requested.mockClear();
  vi.stubGlobal('fetch', async (url: string) => {
    requested(url);
    if (url.includes('open-groups')) return new Response('', { status: 500 });
    return Response.json({ users: botIds.map((id) => ({ id, displayName: id })), hasMore: false });
  });
  restart();
});
afterEach(() => {
  vi.useRealTimers();
  setActiveAccountScope(null);
});

test('suggestions keep their order for 30 minutes, then start with items not offered before', async () => {
  await load();
  const initialIds = shownIds();
  expect(initialIds.toSorted()).toEqual(botIds.toSorted());
  wait(29);
  await load();
  expect(shownIds()).toEqual(initialIds);
  wait(1);
  await load();
  expect(shownIds().slice(0, 6).toSorted()).toEqual(initialIds.slice(6).toSorted());
  expect(countBotRequests()).toBe(2);
});

test('the section stays hidden for four hours, even after a restart', async () => {
  await load();
  useDiscoverStore.getState().hide();
  await load(); // the list was focused again before the section had collapsed
  expect(useDiscoverStore.getState().isHidden).toBe(true);
  restart();
  wait(239);
  await load();
  expect(useDiscoverStore.getState()).toMatchObject({ isHidden: true, items: [] });
  wait(1);
  await load();
  expect(useDiscoverStore.getState().isHidden).toBe(false);
  expect(shownIds()).toHaveLength(botIds.length);
  restart();
  expect(useDiscoverStore.getState().isHidden).toBe(false);
});
