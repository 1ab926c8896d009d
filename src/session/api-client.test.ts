import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { AccountChangedError, setDecoyMode, setOwnUserId } from '@/core/current-account';
import { settings } from '@/settings';
import {
  ApiError,
  AUTH,
  AUTH_IN_DECOY_MODE,
  apiClient,
  isTransientNetworkError,
  type RequestOptions,
  setUnauthorizedHandler,
  setUpdateRequiredHandler,
  TimeoutError,
} from './api-client';
import { setAccessToken } from './secure-vault';

type TestResponse = { status: number; body?: string; date?: Date; delayMs?: number };
type ReceivedRequest = { method?: string; token?: string; body: string };

let respond: (request: IncomingMessage, body: string) => TestResponse;
let received: ReceivedRequest[] = [];

const server = createServer(async (request, response) => {
  let body = '';
  for await (const chunk of request) body += chunk;
  received.push({ method: request.method, token: request.headers.authorization, body });
  const { status, body: text, date = new Date(), delayMs = 0 } = respond(request, body);
  setTimeout(() => response.writeHead(status, { date: date.toUTCString() }).end(text), delayMs);
});

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  settings.apiBaseUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());
beforeEach(() => {
  received = [];
  respond = () => ({ status: 200, body: '{}' });
  setActiveAccountScope(null);
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  setDecoyMode(false);
  setOwnUserId(null);
});

function createToken(name: string, lifeSeconds: number) {
  const payload = { name, exp: Math.floor(Date.now() / 1000) + lifeSeconds };
  return `head.${Buffer.from(JSON.stringify(payload)).toString('base64url')}.sign`;
}

const LONG_LIFE_SECONDS = 3600;

test.each([
  [200, '{"a":1}', { a: 1 }],
  [204, undefined, undefined],
])('a response with status %i returns its body', async (status, body, result) => {
  respond = () => ({ status, body });
  expect(await apiClient.get('/x')).toEqual(result);
});

test.each([
  [{ a: 1 }, '{"a":1}'],
  [0, ''],
  ['', ''],
  [undefined, ''],
])('posting %j sends the text %j', async (body, text) => {
  await apiClient.post('/x', body);
  expect(received[0]).toMatchObject({ method: 'POST', body: text });
});

test('parallel 401 responses cause one refresh, and each request is repeated once with the new token', async () => {
  await setAccessToken(createToken('old', LONG_LIFE_SECONDS));
  const fresh = createToken('fresh', LONG_LIFE_SECONDS);
  const renewal = Promise.withResolvers<boolean>();
  const refresh = vi.fn(() => renewal.promise);
  setUnauthorizedHandler(refresh);
  respond = ({ headers }) =>
    headers.authorization === `Bearer ${fresh}` ? { status: 204 } : { status: 401, body: '{}' };
  const read = vi.spyOn(Response.prototype, 'json');
  const requests = ['/a', '/b', '/c'].map((path) => apiClient.get(path, { auth: true }));
  // A request that is rejected later than this starts its own refresh.
  await vi.waitFor(() =>
    expect(read.mock.settledResults.map(({ type }) => type)).toEqual(Array(3).fill('fulfilled')),
  );
  await setAccessToken(fresh);
  renewal.resolve(true);
  await Promise.all(requests);
  expect(refresh).toHaveBeenCalledTimes(1);
  expect(received).toHaveLength(6);
});

test('a request that is rejected even with a new token does not cause constant refreshes', async () => {
  let refreshes = 0;
  setUnauthorizedHandler(async () => {
    await setAccessToken(createToken(`new ${++refreshes}`, LONG_LIFE_SECONDS));
    return true;
  });
  respond = () => ({ status: 401 });
  for (let i = 0; i < 3; i++) {
    await expect(apiClient.get(`/x?page=${i}`, AUTH)).rejects.toMatchObject({ status: 401 });
    await setAccessToken(createToken(`from another tab ${i}`, LONG_LIFE_SECONDS));
  }
  expect([refreshes, received.length]).toEqual([1, 4]);
  // Any other request is still repeated after a refresh.
  respond = () => ({ status: received.length === 5 ? 401 : 200, body: '{}' });
  await apiClient.get('/y', AUTH);
  expect(refreshes).toBe(2);
});

test.each([
  ['repeated', LONG_LIFE_SECONDS],
  ['sent', 10], // so short that the token is refreshed first
])('a request is not %s with the token of a user who signed in meanwhile', async (_how, lifeSeconds) => {
  // Long before the refreshes of other tests.
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 60_000 });
  const first = createToken('first', lifeSeconds);
  await setAccessToken(first);
  setActiveAccountScope('first');
  setUnauthorizedHandler(async () => {
    setActiveAccountScope('second');
    await setAccessToken(createToken('second', LONG_LIFE_SECONDS));
    return true;
  });
  respond = () => ({ status: 401 });
  await expect(apiClient.post('/x', { text: 'hi' }, { auth: true })).rejects.toThrow(AccountChangedError);
  expect(received.map(({ token }) => token)).toEqual([`Bearer ${first}`]);
});

test('without auth, a 401 does not start a refresh', async () => {
  const refresh = vi.fn(async () => true);
  setUnauthorizedHandler(refresh);
  respond = () => ({ status: 401, body: 'no json' });
  await expect(apiClient.get('/x')).rejects.toMatchObject({ status: 401, body: null });
  expect(refresh).not.toHaveBeenCalled();
});

test('a token is refreshed shortly before it expires by the server’s clock, at most every 20 seconds', async () => {
  const refresh = vi.fn(async () => {
    await setAccessToken(createToken('still short', 10));
    return true;
  });
  setUnauthorizedHandler(refresh);
  const sendRequest = () => apiClient.get('/x', { auth: true });

  await setAccessToken(createToken('enough', 40));
  await sendRequest();
  expect(refresh).not.toHaveBeenCalled();

  respond = () => ({ status: 200, body: '{}', date: new Date(Date.now() + 30_000) });
  await apiClient.get('/clock'); // the server's clock is ahead: 10 s are left
  await sendRequest();
  await sendRequest();
  expect(refresh).toHaveBeenCalledTimes(1);
});

test('a forced update is reported, and the request still fails', async () => {
  const onUpdate = vi.fn();
  setUpdateRequiredHandler(onUpdate);
  respond = () => ({ status: 426, body: '{"errorCode":"APP_UPDATE_REQUIRED","reason":"old"}' });
  await expect(apiClient.get('/x')).rejects.toBeInstanceOf(ApiError);
  expect(onUpdate).toHaveBeenCalledExactlyOnceWith(null, { reason: 'old' });
  respond = () => ({ status: 426, body: '{}' });
  await expect(apiClient.get('/x')).rejects.toMatchObject({ status: 426 });
  expect(onUpdate).toHaveBeenCalledTimes(1);
});

test('a slow server causes a timeout', async () => {
  respond = () => ({ status: 204, delayMs: 500 });
  const error = await apiClient.get('/x', { timeoutMs: 50 }).catch((reason: TimeoutError) => reason);
  expect(error).toBeInstanceOf(TimeoutError);
  expect(error).toMatchObject({ timeoutMs: 50 });
});

test.each([
  [new ApiError(500), true],
  [new ApiError(408), true],
  [new ApiError(429), true],
  [new TimeoutError(1), true],
  [new TypeError('fetch failed'), true],
  [new ApiError(401), false],
  [new ApiError(409), false],
  [new ApiError(426), false],
])('%s is transient: %s', (error, isTransient) => {
  expect(isTransientNetworkError(error)).toBe(isTransient);
});

test.each<[string, string, string | null, RequestOptions]>([
  ['an authenticated request', 'refused', 'anna', AUTH],
  ['a request without a token', 'refused', 'anna', {}],
  ['a request without a token after signing out', 'sent', null, {}],
  ['a queued change', 'sent', 'anna', AUTH_IN_DECOY_MODE],
])('behind the decoy PIN, %s is %s', async (_what, outcome, userId, options) => {
  setOwnUserId(userId);
  setDecoyMode(true);
  const result = await apiClient.post('/x', {}, options).then(
    () => 'sent',
    (error) => (isTransientNetworkError(error) ? 'refused' : 'given up'),
  );
  expect([result, received.length]).toEqual([outcome, outcome === 'sent' ? 1 : 0]);
});

test('requests about decoy chats never reach the server and are not retried', async () => {
  const requests = [
    apiClient.post('/conversations/decoy-1/read', {}, AUTH_IN_DECOY_MODE),
    apiClient.post('/attachments/a/forward', { targetConversationId: 'decoy-1' }, AUTH_IN_DECOY_MODE),
  ];
  for (const request of requests) await expect(request).rejects.toMatchObject({ status: 404 });
  expect(received).toEqual([]);
});
