import { expect, test } from 'vitest';
import { createStaleResponseGuard } from './stale-response-guard';

/** Loads values. Each test settles the requests itself. */
function createLoader() {
  const responseGuard = createStaleResponseGuard();
  const loaded: Record<string, string> = {};
  const requests: PromiseWithResolvers<string>[] = [];
  const sendRequest = () => {
    const request = Promise.withResolvers<string>();
    requests.push(request);
    return request.promise;
  };
  return {
    loaded,
    requests,
    invalidate: responseGuard.invalidate,
    load: (key = 'list') =>
      responseGuard.request(
        sendRequest,
        (response) => {
          loaded[key] = response;
        },
        key,
      ),
  };
}

test('only responses newer than the last one are accepted, separately for each key', async () => {
  const { load, requests, loaded } = createLoader();
  const pending = [load(), load(), load(), load('other')];
  requests[1]!.resolve('second');
  requests[3]!.resolve('other');
  await Promise.all([pending[1], pending[3]]);
  requests[0]!.reject(new Error('too late to matter'));
  await pending[0];
  expect(loaded).toEqual({ list: 'second', other: 'other' });
  requests[2]!.resolve('third');
  await pending[2];
  expect(loaded.list).toBe('third');
});

test('a request sent before a change is repeated, and its failure is reported', async () => {
  const { load, requests, invalidate, loaded } = createLoader();
  const pending = load();
  invalidate('list');
  requests[0]!.resolve('before the change');
  await expect.poll(() => requests.length).toBe(2);
  expect(loaded).toEqual({});
  requests[1]!.resolve('after it');
  await pending;
  expect(loaded).toEqual({ list: 'after it' });

  const failing = load();
  invalidate('list');
  requests[2]!.reject(new Error('also before a change'));
  await expect.poll(() => requests.length).toBe(4);
  requests[3]!.reject(new Error('offline'));
  await expect(failing).rejects.toThrow('offline');
});
