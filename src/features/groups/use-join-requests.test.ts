// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../tests/helpers/page';
import { useJoinRequests } from './use-join-requests';

const api = vi.hoisted(() => ({ listJoinRequests: vi.fn(), approveJoinRequest: async () => {} }));
vi.mock('@/api/conversations-api', () => api);
const server = vi.hoisted(() => ({ sendEvent: () => {} }));
vi.mock('@/session/server-events', () => ({
  onEventOrReconnect(_name: string, listener: () => void) {
    server.sendEvent = listener;
    return () => {};
  },
  onBackOnline: () => () => {},
}));
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));

const { show } = openPage();
const requests = (...userIds: string[]) => userIds.map((userId) => ({ userId }));

let page: ReturnType<typeof useJoinRequests>;

function RequestIds() {
  page = useJoinRequests('channel');
  return page.requests?.map(({ userId }) => userId).join();
}

test('an approved request is not brought back by an older response', async () => {
  const staleResponse = Promise.withResolvers<object[]>();
  api.listJoinRequests
    .mockResolvedValueOnce(requests('anna', 'boris'))
    .mockReturnValueOnce(staleResponse.promise)
    .mockResolvedValue(requests('boris'));
  await act(async () => show(createElement(RequestIds)));
  expect(document.body.textContent).toBe('anna,boris');
  await act(async () => server.sendEvent());
  await act(async () => page.approve('anna'));
  await act(async () => staleResponse.resolve(requests('anna', 'boris')));
  expect(document.body.textContent).toBe('boris');
});
