import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { useSuggestedBots } from './use-suggested-bots';

vi.mock('expo-router', () => ({ router: {} }));
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

const BOTS = ['a', 'b', 'c', 'app', 'd', 'late app'].map((id) => ({ id, displayName: id, isBot: true }));

/** Two bots at a time. */
vi.stubGlobal('fetch', async (url: string) => {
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

test('bots without a page do not end the list of those that have one', async () => {
  setActiveAccountScope('me');
  const root = createRoot();
  let list!: ReturnType<typeof useSuggestedBots>;
  const onShow: ListProps['onShow'] = (shown) => {
    list = shown;
  };
  const look = (tab: ListProps['tab']) => act(async () => root.render(createElement(List, { tab, onShow })));
  await look('bots');
  await vi.waitFor(() => expect(list.bots).toHaveLength(2));
  await look('apps');
  await vi.waitFor(() => expect(list.bots.at(-1)?.id).toBe('app'));
  await act(() => list.loadMore());
  expect(list.bots).toHaveLength(6);
  await act(async () => root.unmount());
});
