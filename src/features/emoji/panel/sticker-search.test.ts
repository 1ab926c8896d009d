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

let latestSearch: ReturnType<typeof useStickerSearch>;
function Search({ query }: { query: string }) {
  latestSearch = useStickerSearch(query);
  return null;
}

const OFFLINE = () => Promise.reject(new TypeError('Network request failed'));
const NO_RESULTS = async (url: string) => Response.json(url.includes('/gifs/') ? { results: [] } : []);
const GIFS_UNSUPPORTED = async (url: string) =>
  url.includes('/gifs/') ? new Response('', { status: 404 }) : Response.json([]);
const ONE_SERVICE_OFFLINE = (url: string) => (url.includes('/gifs/') ? NO_RESULTS(url) : OFFLINE());

test.each([
  ['an installed sticker while offline', 'error', ['cat'], '🐱', OFFLINE],
  ['an unknown sticker while offline', 'error', [], 'ракета', OFFLINE],
  ['an unknown sticker while one service is offline', 'error', [], 'ракета', ONE_SERVICE_OFFLINE],
  ['an unknown sticker', 'success', [], 'ракета', NO_RESULTS],
  ['an unknown sticker on a server without GIFs', 'success', [], 'ракета', GIFS_UNSUPPORTED],
])('a search for %s ends with status %s and finds %j', async (_, status, ids, query, fetch) => {
  setActiveAccountScope(`${query} ${status}`);
  vi.stubGlobal('fetch', fetch);
  useStickersStore.setState({ packs: [{ stickers: [{ id: 'cat', emojis: '🐱' }] } as StickerPack] });
  const root = createRoot();
  await act(async () => root.render(createElement(Search, { query })));
  await act(async () => vi.advanceTimersByTimeAsync(100));
  expect(latestSearch.status).toBe(status);
  expect(latestSearch.results.stickers.map(({ id }) => id)).toEqual(ids);
  await act(async () => root.unmount());
});
