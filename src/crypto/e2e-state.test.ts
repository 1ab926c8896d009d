import { afterEach, expect, test, vi } from 'vitest';

const chat = { keyVersion: null, keyId: null, eligible: false, rotationNeeded: false, devices: [] };

afterEach(() => vi.useRealTimers());

async function startApp(response: object | { status: number; message: string }) {
  vi.resetModules();
  vi.useFakeTimers({ toFake: ['Date'] });
  const { ApiError, apiClient } = await import('@/session/api-client');
  const get = vi.spyOn(apiClient, 'get').mockImplementation(async () => {
    if ('status' in response) throw new ApiError(response.status, response);
    return response as never;
  });
  const { createAccountClient } = await import('./account-client');
  const { isEncryptionRequired, lookUpE2eState } = await import('./e2e-state');
  const lookUp = (id: string, validForMs = 0) => lookUpE2eState(createAccountClient(), id, { validForMs });
  return { requests: get.mock.calls, lookUp, isEncryptionRequired };
}

test.each([
  ['a chat that cannot have keys', 300, chat],
  ['a chat that may get a key', 20, { ...chat, eligible: true }],
  ['a chat with a key', 20, { ...chat, keyVersion: 1, keyId: 'k1' }],
])('the state of %s is cached for %i seconds', async (_, seconds, state) => {
  const { lookUp, requests } = await startApp(state);
  for (const elapsedSeconds of [0, seconds - 1, 2]) {
    vi.setSystemTime(Date.now() + elapsedSeconds * 1000);
    expect(await lookUp('c1')).toEqual(state);
  }
  expect(requests).toHaveLength(2);
});

test('sending never waits for the state: it is refreshed while the user types', async () => {
  const { lookUp, requests } = await startApp({ ...chat, keyVersion: 1, keyId: 'k1' });
  for (let seconds = 0; seconds < 60; seconds += 10) {
    await lookUp('c1', 10_000); // while typing
    const requestCount = requests.length;
    vi.setSystemTime(Date.now() + 9900);
    await lookUp('c1'); // on sending
    expect(requests).toHaveLength(requestCount);
    vi.setSystemTime(Date.now() + 100);
  }
});

test.each([
  ['no such chat', 2],
  ['Cannot GET /conversations/c1/e2e', 1],
])('after a 404 with "%s", looking up two chats takes %i requests', async (message, count) => {
  const { lookUp, requests } = await startApp({ status: 404, message });
  expect([await lookUp('c1'), await lookUp('c2')]).toEqual([null, null]);
  expect(requests).toHaveLength(count);
});

test('a chat is remembered as having a key even if that cannot be stored on the device', async () => {
  const { lookUp, isEncryptionRequired } = await startApp({ ...chat, keyVersion: 1, keyId: 'k1' });
  const write = vi
    .spyOn(await import('@/platform/secure-store'), 'setItem')
    .mockRejectedValueOnce(new Error());
  await lookUp('c1');
  await Promise.allSettled(write.mock.results.map(({ value }) => value));
  expect(await isEncryptionRequired('c1')).toBe(true);
});
