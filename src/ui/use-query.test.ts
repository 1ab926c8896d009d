import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setOnlineForTest } from '@/platform/network.node';
import { useAppLockStore } from '@/store/app-lock-store';
import { type QueryResult, useQuery } from './use-query';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
let shown: Pick<QueryResult<string>, 'status' | 'value'>;
/** All requests, to be settled manually. */
let requests: PromiseWithResolvers<string>[];

beforeEach(() => {
  vi.useFakeTimers();
  root = createRoot();
  requests = [];
});
afterEach(async () => {
  await act(async () => root.unmount());
  useAppLockStore.setState({ decoyMode: false });
  vi.useRealTimers();
});

function QueryComponent({ text }: { text: string | null }) {
  const { status, value } = useQuery(text, () => {
    const request = Promise.withResolvers<string>();
    requests.push(request);
    return request.promise;
  });
  shown = { status, value };
  return null;
}

const renderQuery = async (text: string | null) => {
  await act(async () => root.render(createElement(QueryComponent, { text })));
  await act(async () => vi.advanceTimersByTimeAsync(0));
};
const respond = (index: number, value: string | null) =>
  act(async () => {
    if (value === null) requests[index]?.reject(new TypeError('Network request failed'));
    else requests[index]?.resolve(value);
  });
const reconnect = () => act(async () => setOnlineForTest(true));

test('a failed request is repeated once back online, a successful one is not', async () => {
  await renderQuery('a');
  expect(shown).toEqual({ status: 'loading', value: null });
  await respond(0, null);
  expect(shown).toEqual({ status: 'error', value: null });
  await reconnect();
  await respond(1, 'A');
  expect(shown).toEqual({ status: 'success', value: 'A' });
  await reconnect();
  expect(requests).toHaveLength(2);
  await renderQuery('b');
  expect(shown).toEqual({ status: 'loading', value: 'A' });
  await renderQuery(null);
  await renderQuery('c');
  expect(shown).toEqual({ status: 'loading', value: null });
});

test('a request lost on a dead connection does not undo the next one', async () => {
  await renderQuery('a');
  await reconnect();
  await respond(1, 'A');
  await respond(0, null);
  expect(shown).toEqual({ status: 'success', value: 'A' });
});

test('a response in flight while reconnecting is used, whatever happens to the next request', async () => {
  await renderQuery('a');
  await reconnect();
  await respond(0, 'A');
  expect(shown).toEqual({ status: 'success', value: 'A' });
  await respond(1, null);
  expect(shown).toEqual({ status: 'success', value: 'A' });
});

test('a result from the real chats is not visible in decoy mode', async () => {
  await renderQuery('a');
  await respond(0, 'A');
  await act(async () => useAppLockStore.setState({ decoyMode: true }));
  expect(shown).toEqual({ status: 'loading', value: null });
});
