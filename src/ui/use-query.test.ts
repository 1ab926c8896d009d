import { act, createElement } from 'react';
import { createRoot, type Root } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setOnlineForTest } from '@/platform/network.node';
import { useAppLockStore } from '@/store/app-lock-store';
import { type QueryResult, useQuery } from './use-query';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

let root: Root;
let rendered: Pick<QueryResult<string>, 'status' | 'value'>;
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
  rendered = { status, value };
  return null;
}

const renderQuery = async (text: string | null) => {
  await act(async () => root.render(createElement(QueryComponent, { text })));
  await act(async () => vi.advanceTimersByTimeAsync(0));
};
const respond = (index: number, value: string) => act(async () => requests[index]!.resolve(value));
const fail = (index: number) =>
  act(async () => requests[index]!.reject(new TypeError('Network request failed')));
const reconnect = () => act(async () => setOnlineForTest(true));

test('a failed request is repeated once back online, a successful one is not', async () => {
  await renderQuery('a');
  expect(rendered).toEqual({ status: 'loading', value: null });
  await fail(0);
  expect(rendered).toEqual({ status: 'error', value: null });
  await reconnect();
  await respond(1, 'A');
  expect(rendered).toEqual({ status: 'success', value: 'A' });
  await reconnect();
  expect(requests).toHaveLength(2);
});

test('the last result stays available while the next query loads, unless the query was cleared', async () => {
  await renderQuery('a');
  await respond(0, 'A');
  await renderQuery('b');
  expect(rendered).toEqual({ status: 'loading', value: 'A' });
  await renderQuery(null);
  await renderQuery('c');
  expect(rendered).toEqual({ status: 'loading', value: null });
});

test('a lost request that fails late does not discard the result of its repetition', async () => {
  await renderQuery('a');
  await reconnect();
  await respond(1, 'A');
  await fail(0);
  expect(rendered).toEqual({ status: 'success', value: 'A' });
});

test('a response in flight while reconnecting is used, whatever happens to the next request', async () => {
  await renderQuery('a');
  await reconnect();
  await respond(0, 'A');
  expect(rendered).toEqual({ status: 'success', value: 'A' });
  await fail(1);
  expect(rendered).toEqual({ status: 'success', value: 'A' });
});

test('a result from the real chats is not visible in decoy mode', async () => {
  await renderQuery('a');
  await respond(0, 'A');
  await act(async () => useAppLockStore.setState({ decoyMode: true }));
  expect(rendered).toEqual({ status: 'loading', value: null });
});
