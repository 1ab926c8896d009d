// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { setOnlineForTest } from '@/platform/network.node';
import type { OnHistoryPart } from '@/store/message-store/history/whole-history';
import { openPage } from '../../../tests/helpers/page';
import { type SharedMediaState, useSharedMedia } from './use-shared-media';

const history = vi.hoisted(() => ({ readWholeHistory: vi.fn() }));
vi.mock('@/store/message-store', () => history);

const { show } = openPage();
const context = {
  conversationId: 'chat',
  conversationType: 'direct',
  groupStateVersion: null,
  peerUserId: null,
} as const;
let state: SharedMediaState;

function Links() {
  state = useSharedMedia(context, 'links');
  return state.byTab.links.map(({ url }) => url?.slice(-1)).join('');
}

const page = (...sequences: number[]) =>
  sequences.map((sequence) => ({
    ...{ messageId: `${sequence}`, sequence: `${sequence}`, senderId: null, createdAt: '' },
    ...{ renderText: `https://a.ru/${sequence}`, decodeStatus: 'decoded' },
  })) as Parameters<OnHistoryPart>[0];

/** Long reads pause for the page; on a busy machine short ones do, too. */
const expectShown = (links: string) =>
  vi.waitFor(async () => {
    await act(async () => {});
    expect(document.body.textContent).toBe(links);
  });

test.each([
  ['a tap', () => state.loadMore('links')],
  ['coming back online', () => setOnlineForTest(true)],
])('after a connection loss found entries stay, and only %s continues the search', async (_, goOn) => {
  history.readWholeHistory.mockClear();
  history.readWholeHistory.mockImplementationOnce(async (_context, _isCancelled, take: OnHistoryPart) => {
    await take(page(5, 4, 3), true);
    return false;
  });
  await act(async () => show(createElement(Links)));
  await expectShown('543');
  expect(state).toMatchObject({ hasMore: true, hasFailed: true, loading: false });
  expect(history.readWholeHistory).toHaveBeenCalledOnce();

  const older = Promise.withResolvers<void>();
  history.readWholeHistory.mockImplementationOnce(async (_context, _isCancelled, take: OnHistoryPart) => {
    await take(page(6, 5), true);
    await older.promise;
    await take(page(3, 2), false); // the fourth message was deleted in the meantime
    return true;
  });
  await act(async () => goOn());
  await expectShown('6543');
  await act(async () => older.resolve());
  await expectShown('6532');
  expect(state).toMatchObject({ hasMore: false, hasFailed: false });
});
