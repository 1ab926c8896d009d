import { beforeEach, expect, test, vi } from 'vitest';
import { fetchGifs } from '@/api/gifs-api';
import type { GifPage, GifResult } from '@/model/types/stickers';
import { createGifResults } from './gif-results';

vi.mock('@/api/gifs-api', () => ({ fetchGifs: vi.fn() }));

const page = (ids: string, next: string | null = null): GifPage => ({
  results: [...ids].map((id) => ({ id }) as GifResult),
  next,
});
let results: ReturnType<typeof createGifResults>;
const describeState = () => {
  const { gifs, isLoading, hasFailed } = results.store.getState();
  return `${gifs.map(({ id }) => id).join('')}${isLoading ? ' loading' : ''}${hasFailed ? ' failed' : ''}`;
};
beforeEach(() => {
  vi.mocked(fetchGifs).mockReset();
  results = createGifResults();
});

test('only the response to the latest search counts', async () => {
  let respondLate = (_: GifPage) => {};
  vi.mocked(fetchGifs)
    .mockReturnValueOnce(new Promise((resolve) => (respondLate = resolve)))
    .mockResolvedValueOnce(page('xy'));
  const lateSearch = results.search('cat');
  await results.search('cats');
  respondLate(page('ab', 'more'));
  await lateSearch;
  expect(describeState()).toBe('xy');
});

test('pages are appended without duplicates, and a failed page can be retried', async () => {
  vi.mocked(fetchGifs)
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValueOnce(page('ab', '2'))
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValueOnce(page('bc'));
  await results.search('');
  expect(describeState()).toBe(' failed');
  results.retry();
  await vi.waitFor(() => expect(describeState()).toBe('ab'));
  results.loadMore();
  results.loadMore(); // one page at a time
  await vi.waitFor(() => expect(describeState()).toBe('ab failed'));
  results.retry();
  await vi.waitFor(() => expect(describeState()).toBe('abc'));
  results.loadMore();
  expect(vi.mocked(fetchGifs).mock.calls.map(([, pos]) => pos)).toEqual([null, null, '2', '2']);
});
