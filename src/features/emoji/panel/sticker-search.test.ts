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

let shown: ReturnType<typeof useStickerSearch>;
function Search({ query }: { query: string }) {
  shown = useStickerSearch(query);
  return null;
}

const NO_LINE = () => Promise.reject(new TypeError('Network request failed'));
const NOTHING = async (url: string) => Response.json(url.includes('/gifs/') ? { results: [] } : []);
const NO_GIFS = async (url: string) =>
  url.includes('/gifs/') ? new Response('', { status: 404 }) : Response.json([]);
const HALF_A_LINE = (url: string) => (url.includes('/gifs/') ? NOTHING(url) : NO_LINE());

test.each([
  ['cats while offline', '🐱', NO_LINE, 'error', ['cat']],
  ['rockets while offline', 'ракета', NO_LINE, 'error', []],
  ['rockets while one service does not respond', 'ракета', HALF_A_LINE, 'error', []],
  ['rockets without results', 'ракета', NOTHING, 'success', []],
  ['rockets on a server without GIFs', 'ракета', NO_GIFS, 'success', []],
])('%s', async (_, query, fetch, status, ids) => {
  setActiveAccountScope(`${query} ${status}`);
  vi.stubGlobal('fetch', fetch);
  useStickersStore.setState({ packs: [{ stickers: [{ id: 'cat', emojis: '🐱' }] } as StickerPack] });
  const root = createRoot();
  await act(async () => root.render(createElement(Search, { query })));
  await act(async () => vi.advanceTimersByTimeAsync(100));
  expect(shown.status).toBe(status);
  expect(shown.found.own.map(({ id }) => id)).toEqual(ids);
  await act(async () => root.unmount());
});
