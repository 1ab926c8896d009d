import { expect, test } from 'vitest';
import { createStaleResponseGuard } from './stale-response-guard';

/** Sends requests, and responds only when told to. */
function createServer() {
  const { request, invalidate } = createStaleResponseGuard();
  const shown: Record<string, string> = {};
  const requests: PromiseWithResolvers<string>[] = [];
  return {
    shown,
    requests,
    invalidate,
    load: (key = 'list') =>
      request(
        () => {
          requests.push(Promise.withResolvers());
          return requests.at(-1)!.promise;
        },
        (response) => {
          shown[key] = response;
        },
        key,
      ),
  };
}

test('only responses newer than the last one are accepted, separately for each key', async () => {
  const { load, requests, shown } = createServer();
  const pending = [load(), load(), load(), load('other')];
  requests[1]!.resolve('second');
  requests[3]!.resolve('other');
  await Promise.all([pending[1], pending[3]]);
  requests[0]!.reject(new Error('too late to matter'));
  await pending[0];
  expect(shown).toEqual({ list: 'second', other: 'other' });
  requests[2]!.resolve('third');
  await pending[2];
  expect(shown.list).toBe('third');
});

test('a request sent before a change is repeated, and its failure is reported', async () => {
  const { load, requests, invalidate, shown } = createServer();
  const pending = load();
  invalidate('list');
  requests[0]!.resolve('before the change');
  await expect.poll(() => requests.length).toBe(2);
  expect(shown).toEqual({});
  requests[1]!.resolve('after it');
  await pending;
  expect(shown).toEqual({ list: 'after it' });

  const failing = load();
  invalidate('list');
  requests[2]!.reject(new Error('also before a change'));
  await expect.poll(() => requests.length).toBe(4);
  requests[3]!.reject(new Error('offline'));
  await expect(failing).rejects.toThrow('offline');
});
