/** GIFs come from an external service that only our server talks to. */
import { perAccount } from '@/core/account-store';
import { parseOne } from '@/model/parsers/parser';
import { parseGifPage } from '@/model/parsers/stickers';
import type { GifPage } from '@/model/types/stickers';
import { AUTH, apiClient } from '@/session/api-client';
import { settings } from '@/settings';
import { parseUrl } from '@/tools/parse-url';

type GifSearch = (query: string, pos?: string | null) => Promise<GifPage>;

/** Creates a GIF search that caches every page. `pos` is the `next` of the previous page. */
export function createGifSearch(pathFor: (query: string) => string): GifSearch {
  const accountPages = perAccount(() => new Map<string, GifPage>());
  return async (query, pos) => {
    const pages = accountPages();
    const trimmedQuery = query.trim();
    const key = `${trimmedQuery.toLowerCase()}|${pos ?? ''}`;
    const cachedPage = pages.get(key);
    if (cachedPage) return cachedPage;
    const parameters = new URLSearchParams({ ...(trimmedQuery && { q: trimmedQuery }), ...(pos && { pos }) });
    const page = parseOne(await apiClient.get(`${pathFor(trimmedQuery)}?${parameters}`, AUTH), parseGifPage);
    pages.set(key, page);
    return page;
  };
}

/** Returns the featured GIFs if the query is empty. */
export const fetchGifs = createGifSearch((query) => (query ? '/gifs/search' : '/gifs/featured'));

/**
 * Loads images from other sites through our server, so that no third party learns who views them, and when.
 */
export function gifMediaUrl(url: string): string {
  const parsed = parseUrl(url);
  if (parsed?.protocol !== 'https:' || parsed.host === parseUrl(settings.apiBaseUrl)?.host) return url;
  // A message may contain a lone surrogate, which cannot be URL-encoded.
  const wellFormedUrl = url.replace(/\p{Surrogate}/gu, '\uFFFD');
  return `${settings.apiBaseUrl}/gifs/media?u=${encodeURIComponent(wellFormedUrl)}`;
}
