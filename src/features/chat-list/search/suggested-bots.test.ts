import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { setOnlineForTest } from '@/platform/network.node';
import { useSuggestedBots } from './use-suggested-bots';

vi.mock('expo-router', () => ({ router: {} }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const BOTS = ['a', 'b', 'c', 'app', 'd', 'late app'].map((id) => ({ id, displayName: id, isBot: true }));

let isOffline = false;
let requestCount = 0;

/** Returns two bots per page. */
vi.stubGlobal('fetch', async (url: string) => {
  requestCount += 1;
  if (isOffline) throw new TypeError('Network request failed');
  const { pathname, searchParams } = new URL(url);
  const offset = Number(searchParams.get('offset'));
  if (pathname.endsWith('suggested-bots'))
    return Response.json({ users: BOTS.slice(offset, offset + 2), hasMore: offset + 2 < BOTS.length });
  return Response.json({ bot: pathname.endsWith('app') ? { mainApp: {} } : {} });
});

interface ListProps {
  tab: 'bots' | 'apps';
  onShow(list: ReturnType<typeof useSuggestedBots>): void;
}

function List({ tab, onShow }: ListProps) {
  onShow(useSuggestedBots(tab));
  return null;
}

let list: ReturnType<typeof useSuggestedBots>;
const onShow: ListProps['onShow'] = (shown) => {
  list = shown;
};

test('the mini apps tab loads more pages of bots until one contains a bot with a mini app', async () => {
  setActiveAccountScope('me');
  const root = createRoot();
  const openTab = (tab: ListProps['tab']) =>
    act(async () => root.render(createElement(List, { tab, onShow })));
  await openTab('bots');
  await vi.waitFor(() => expect(list.bots).toHaveLength(2));
  await openTab('apps');
  await vi.waitFor(() => expect(list.bots.at(-1)?.id).toBe('app'));
  await act(() => list.loadMore());
  expect(list.bots).toHaveLength(6);
  await act(async () => root.unmount());
});

test('after a failure the list requests more when back online, not when its end is reached', async () => {
  setActiveAccountScope('me');
  isOffline = true;
  const root = createRoot();
  await act(async () => root.render(createElement(List, { tab: 'bots', onShow })));
  await vi.waitFor(() => expect(list.status).toBe('error'));
  const requestsBefore = requestCount;
  await act(() => list.loadMore());
  expect(requestCount).toBe(requestsBefore);
  isOffline = false;
  await act(async () => setOnlineForTest(true));
  await vi.waitFor(() => expect(list.bots).toHaveLength(2));
  await act(async () => root.unmount());
});
