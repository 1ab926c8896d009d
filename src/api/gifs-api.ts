import { perAccount } from '@/core/account-store';
import { parseOne } from '@/model/parsers/parser';
import { parseGifPage } from '@/model/parsers/stickers';
import type { GifPage } from '@/model/types/stickers';
import { AUTH, apiClient } from '@/session/api-client';
import { settings } from '@/settings';
import { parseUrl } from '@/tools/parse-url';

/** GIFs come from an external service that only our server talks to. */

type AskForGifs = (query: string, pos?: string | null) => Promise<GifPage>;

/** Creates a GIF search that keeps every page it has loaded. `pos` is the `next` of the previous page. */
export function gifSearch(pathFor: (query: string) => string): AskForGifs {
  const answers = perAccount(() => new Map<string, GifPage>());
  return async (query, pos) => {
    const known = answers();
    const wanted = query.trim();
    const key = `${wanted.toLowerCase()}|${pos ?? ''}`;
    const answer = known.get(key);
    if (answer) return answer;
    const parameters = new URLSearchParams({ ...(wanted && { q: wanted }), ...(pos && { pos }) });
    const page = parseOne(await apiClient.get(`${pathFor(wanted)}?${parameters}`, AUTH), parseGifPage);
    known.set(key, page);
    return page;
  };
}

/** Returns the featured GIFs if the query is empty. */
export const fetchGifs = gifSearch((query) => (query ? '/gifs/search' : '/gifs/featured'));

/**
 * Loads images from other sites through our server, so that no third party learns who views them, and when.
 */
export function gifMediaUrl(url: string): string {
  const parsed = parseUrl(url);
  if (parsed?.protocol !== 'https:' || parsed.host === parseUrl(settings.apiBaseUrl)?.host) return url;
  // A message may contain a lone surrogate, which cannot be URL-encoded.
  const whole = url.replace(/\p{Surrogate}/gu, '\uFFFD');
  return `${settings.apiBaseUrl}/gifs/media?u=${encodeURIComponent(whole)}`;
}
