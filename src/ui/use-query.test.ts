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

function Question({ text }: { text: string | null }) {
  const { status, value } = useQuery(text, () => {
    const request = Promise.withResolvers<string>();
    requests.push(request);
    return request.promise;
  });
  shown = { status, value };
  return null;
}

const ask = async (text: string | null) => {
  await act(async () => root.render(createElement(Question, { text })));
  await act(async () => vi.advanceTimersByTimeAsync(0));
};
const answer = (index: number, value: string | null) =>
  act(async () => {
    if (value === null) requests[index]?.reject(new TypeError('Network request failed'));
    else requests[index]?.resolve(value);
  });
const bringLineBack = () => act(async () => setOnlineForTest(true));

test('a failed request is repeated once back online, a successful one is not', async () => {
  await ask('a');
  expect(shown).toEqual({ status: 'loading', value: null });
  await answer(0, null);
  expect(shown).toEqual({ status: 'error', value: null });
  await bringLineBack();
  await answer(1, 'A');
  expect(shown).toEqual({ status: 'success', value: 'A' });
  await bringLineBack();
  expect(requests).toHaveLength(2);
  await ask('b');
  expect(shown).toEqual({ status: 'loading', value: 'A' });
  await ask(null);
  await ask('c');
  expect(shown).toEqual({ status: 'loading', value: null });
});

test('a request lost on a dead connection does not undo the next one', async () => {
  await ask('a');
  await bringLineBack();
  await answer(1, 'A');
  await answer(0, null);
  expect(shown).toEqual({ status: 'success', value: 'A' });
});

test('a response in flight while reconnecting is used, whatever happens to the next request', async () => {
  await ask('a');
  await bringLineBack();
  await answer(0, 'A');
  expect(shown).toEqual({ status: 'success', value: 'A' });
  await answer(1, null);
  expect(shown).toEqual({ status: 'success', value: 'A' });
});

test('a result from the real chats is not visible in decoy mode', async () => {
  await ask('a');
  await answer(0, 'A');
  await act(async () => useAppLockStore.setState({ decoyMode: true }));
  expect(shown).toEqual({ status: 'loading', value: null });
});
