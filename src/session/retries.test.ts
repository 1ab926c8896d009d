import { afterEach, expect, test, vi } from 'vitest';
import { AUTH, AUTH_IDEMPOTENT, AUTH_IN_DECOY_MODE, apiClient, type RequestOptions } from './api-client';
import { reasonInBrackets } from './request-errors';

afterEach(() => vi.unstubAllGlobals());

/** Responds to one request, and loses all responses from then on. */
async function loseConnection(serverDeduplicates: boolean) {
  const headers = serverDeduplicates ? { 'x-answers-kept': '600' } : undefined;
  vi.stubGlobal('fetch', async () => Response.json({}, { headers }));
  await apiClient.get('/');
  const requestQueries: string[] = [];
  vi.stubGlobal('fetch', async (url: string) => {
    requestQueries.push(new URL(url).search);
    throw new TypeError('Failed to fetch');
  });
  return requestQueries;
}

type Method = 'post' | 'put' | 'patch';
const NEW_VERSION = { ...AUTH, isIdempotent: false };

test.each<
  [description: string, method: Method, options: RequestOptions, serverDeduplicates: boolean, times: number]
>([
  ['a request that must not be repeated', 'post', AUTH, false, 1],
  ['a request that must not be repeated, to a server that recognises repeats,', 'post', AUTH, true, 2],
  ['a request that is safe to repeat', 'post', AUTH_IDEMPOTENT, false, 2],
  ['setting a value', 'put', AUTH, false, 2],
  ['setting a value', 'patch', AUTH, false, 2],
  ['saving a new version', 'patch', NEW_VERSION, false, 1],
  ['a queued request', 'post', AUTH_IN_DECOY_MODE, true, 1],
])(
  '%s (%s %j, deduplicated: %s) is sent %i times',
  async (_what, method, options, serverDeduplicates, times) => {
    const requestQueries = await loseConnection(serverDeduplicates);
    await expect(apiClient[method](`/${crypto.randomUUID()}`, {}, options)).rejects.toThrow();
    expect(requestQueries).toHaveLength(times);
    expect(new Set(requestQueries).size).toBe(1);
  },
);

test('the next attempt reuses the request whose response was lost, a different request does not', async () => {
  const requestQueries = await loseConnection(false);
  const createPack = (title: string) => apiClient.post('/packs', { title }, AUTH).catch(() => {});
  await createPack('Пожар');
  await createPack('Море');
  await Promise.all([createPack('Пожар'), createPack('Пожар')]);
  const [fire, sea, again, parallel] = requestQueries;
  expect(again).toBe(fire);
  expect(new Set([fire, sea, parallel]).size).toBe(3);
});

test.each([
  [new TypeError('Failed to fetch'), ' (нет соединения)'],
  [new TypeError('Load failed'), ' (нет соединения)'],
  [new Error('Чат ещё не готов'), ' (Чат ещё не готов)'],
])('the message for "%s" ends with%s', (error, text) => {
  expect(reasonInBrackets(error)).toBe(text);
});
