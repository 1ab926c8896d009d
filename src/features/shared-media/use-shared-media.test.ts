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
    messageId: `${sequence}`,
    sequence: `${sequence}`,
    senderId: null,
    createdAt: '',
    renderText: `https://a.ru/${sequence}`,
    decodeStatus: 'decoded',
  })) as Parameters<OnHistoryPart>[0];

/** Waits, because reading yields to the browser regularly. */
const expectLinks = (links: string) =>
  vi.waitFor(async () => {
    await act(async () => {});
    expect(document.body.textContent).toBe(links);
  });

test.each([
  ['a tap', () => state.loadMore('links')],
  ['coming back online', () => setOnlineForTest(true)],
])('after a connection loss, entries stay visible, and %s continues loading', async (_, continueLoading) => {
  history.readWholeHistory.mockClear();
  history.readWholeHistory.mockImplementationOnce(async (_context, _isCancelled, onPart: OnHistoryPart) => {
    await onPart(page(5, 4, 3), true);
    return false;
  });
  await act(async () => show(createElement(Links)));
  await expectLinks('543');
  expect(state).toMatchObject({ hasMore: true, hasFailed: true, loading: false });
  expect(history.readWholeHistory).toHaveBeenCalledOnce();

  const olderPage = Promise.withResolvers<void>();
  history.readWholeHistory.mockImplementationOnce(async (_context, _isCancelled, onPart: OnHistoryPart) => {
    await onPart(page(6, 5), true);
    await olderPage.promise;
    await onPart(page(3, 2), false); // the fourth message was deleted in the meantime
    return true;
  });
  await act(async () => continueLoading());
  await expectLinks('6543');
  await act(async () => olderPage.resolve());
  await expectLinks('6532');
  expect(state).toMatchObject({ hasMore: false, hasFailed: false });
});
