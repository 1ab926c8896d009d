import { expect, test, vi } from 'vitest';
import { apiClient } from '@/session/api-client';
import { settings } from '@/settings';
import { fetchGifs, gifMediaUrl } from './gifs-api';

test.each([
  ['a file on the device', 'file:///a.gif'],
  ['an image over plain HTTP', 'http://elsewhere.example/a.gif'],
  ['an image from our own server', `${settings.apiBaseUrl.replace('http:', 'https:')}/stickers/file/1`],
])('%s is loaded directly', (_, url) => {
  expect(gifMediaUrl(url)).toBe(url);
});

test.each([
  ['an image from another site', 'https://elsewhere.example/a.gif?w=1&h=2'],
  ['a URL in capitals', 'HTTPS://elsewhere.example/a.gif'],
  ['a URL with half a surrogate pair', 'https://elsewhere.example/\uD83D.gif'],
])('%s is loaded through our server', (_, url) => {
  const wellFormedUrl = url.replace('\uD83D', '\uFFFD');
  expect(gifMediaUrl(url)).toBe(`${settings.apiBaseUrl}/gifs/media?u=${encodeURIComponent(wellFormedUrl)}`);
});

test('each page is requested once, and again only after a failure', async () => {
  const get = vi.spyOn(apiClient, 'get').mockRejectedValueOnce(new Error('offline'));
  get.mockResolvedValue({ results: [], next: 'p2' });
  await expect(fetchGifs('  ', null)).rejects.toThrow('offline');
  for (const query of ['', ' Cats ', 'cats', 'ёж & кот']) await fetchGifs(query);
  await fetchGifs('cats', 'p2');
  expect(get.mock.calls.map(([path]) => path)).toEqual([
    '/gifs/featured?',
    '/gifs/featured?',
    '/gifs/search?q=Cats',
    `/gifs/search?q=${encodeURIComponent('ёж')}+%26+${encodeURIComponent('кот')}`,
    '/gifs/search?q=cats&pos=p2',
  ]);
});
