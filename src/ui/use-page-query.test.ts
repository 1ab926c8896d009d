// @vitest-environment jsdom
import { act, createElement, useEffect } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { setOnlineForTest } from '@/platform/network.node';
import { openPage } from '../../tests/helpers/page';
import { type PageQuery, usePageQuery } from './use-page-query';

vi.mock('expo-router', () => ({ useFocusEffect: (run: () => void) => useEffect(run, [run]) }));

const { show } = openPage();
let page: PageQuery<string>;
/** All requests, to be settled manually. */
let requests: PromiseWithResolvers<string>[];

function Page() {
  page = usePageQuery('page', () => {
    const request = Promise.withResolvers<string>();
    requests.push(request);
    return request.promise;
  });
  return page.value ?? page.loadError.failure ?? '…';
}
const getText = () => document.body.textContent;
const respond = (value: string) => act(async () => requests.at(-1)!.resolve(value));
const fail = () => act(async () => requests.at(-1)!.reject(new TypeError('Failed to fetch')));

beforeEach(async () => {
  requests = [];
  await act(async () => show(createElement(Page)));
  await fail();
  expect(getText()).toBe('Не удалось загрузить — проверьте соединение');
});

test.each([
  ['the device is back online', () => setOnlineForTest(true)],
  ['the user taps retry', () => page.loadError.onRetry()],
])('a page that failed to load tries again when %s', async (_, retry) => {
  await act(async () => retry());
  await respond('there');
  expect(getText()).toBe('there');
});

test('displayed content survives a failure, which is retried, and a change survives an older response', async () => {
  await act(async () => page.loadError.onRetry());
  await respond('old');
  await act(async () => void page.reload());
  await fail();
  expect([getText(), page.loadError.failure !== null]).toEqual(['old', true]);
  await act(async () => setOnlineForTest(true));
  const olderRequest = requests.at(-1)!;
  act(() => page.change((text) => `${text}, changed`));
  await act(async () => olderRequest.resolve('old'));
  expect(getText()).toBe('old, changed');
  await respond('new');
  expect(getText()).toBe('new');
});
