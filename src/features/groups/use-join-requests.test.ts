// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../tests/helpers/page';
import { useJoinRequests } from './use-join-requests';

const api = vi.hoisted(() => ({ listJoinRequests: vi.fn(), approveJoinRequest: async () => {} }));
vi.mock('@/api/conversations-api', () => api);
const server = vi.hoisted(() => ({ tell: () => {} }));
vi.mock('@/session/server-events', () => ({
  onEventOrReconnect(_name: string, read: () => void) {
    server.tell = read;
    return () => {};
  },
  onBackOnline: () => () => {},
}));
vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));

const { show } = openPage();
const requests = (...userIds: string[]) => userIds.map((userId) => ({ userId }));

let page: ReturnType<typeof useJoinRequests>;

function Waiting() {
  page = useJoinRequests('channel');
  return page.requests?.map(({ userId }) => userId).join();
}

test('an approved request is not brought back by an older response', async () => {
  const before = Promise.withResolvers<object[]>();
  api.listJoinRequests
    .mockResolvedValueOnce(requests('anna', 'boris'))
    .mockReturnValueOnce(before.promise)
    .mockResolvedValue(requests('boris'));
  await act(async () => show(createElement(Waiting)));
  expect(document.body.textContent).toBe('anna,boris');
  await act(async () => server.tell());
  await act(async () => page.approve('anna'));
  await act(async () => before.resolve(requests('anna', 'boris')));
  expect(document.body.textContent).toBe('boris');
});
