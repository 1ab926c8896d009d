import { act, createElement } from 'react';
import { createRoot } from 'test-renderer';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { StickerPack } from '@/model/types/stickers';
import { useStickersStore } from '@/store/stickers-store';
import { useStickerSearch } from './use-sticker-search';

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

let result: ReturnType<typeof useStickerSearch>;
function Search({ query }: { query: string }) {
  result = useStickerSearch(query);
  return null;
}

const OFFLINE = () => Promise.reject(new TypeError('Network request failed'));
const NO_RESULTS = async (url: string) => Response.json(url.includes('/gifs/') ? { results: [] } : []);
const GIFS_UNSUPPORTED = async (url: string) =>
  url.includes('/gifs/') ? new Response('', { status: 404 }) : Response.json([]);
const ONE_SERVICE_OFFLINE = (url: string) => (url.includes('/gifs/') ? NO_RESULTS(url) : OFFLINE());

test.each([
  ['cats while offline', '🐱', OFFLINE, 'error', ['cat']],
  ['rockets while offline', 'ракета', OFFLINE, 'error', []],
  ['rockets while one service does not respond', 'ракета', ONE_SERVICE_OFFLINE, 'error', []],
  ['rockets without results', 'ракета', NO_RESULTS, 'success', []],
  ['rockets on a server without GIFs', 'ракета', GIFS_UNSUPPORTED, 'success', []],
])('%s', async (_, query, fetch, status, ids) => {
  setActiveAccountScope(`${query} ${status}`);
  vi.stubGlobal('fetch', fetch);
  useStickersStore.setState({ packs: [{ stickers: [{ id: 'cat', emojis: '🐱' }] } as StickerPack] });
  const root = createRoot();
  await act(async () => root.render(createElement(Search, { query })));
  await act(async () => vi.advanceTimersByTimeAsync(100));
  expect(result.status).toBe(status);
  expect(result.found.own.map(({ id }) => id)).toEqual(ids);
  await act(async () => root.unmount());
});
