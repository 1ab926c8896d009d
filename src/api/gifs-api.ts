import { perAccount } from '@/core/account-store';
import { readOne } from '@/model/readers/reader';
import { readGifPage } from '@/model/readers/stickers';
import type { GifPage } from '@/model/types/stickers';
import { AUTH, apiClient } from '@/session/api-client';
import { settings } from '@/settings';
import { parseUrl } from '@/tools/parse-url';

/** GIFs come from an outside service, which only our server talks to. */

type AskForGifs = (query: string, pos?: string | null) => Promise<GifPage>;

/** A page that has come once is not asked for again. `pos` is the `next` of the page before. */
export function gifSearch(pathFor: (query: string) => string): AskForGifs {
  const answers = perAccount(() => new Map<string, GifPage>());
  return async (query, pos) => {
    const known = answers();
    const wanted = query.trim();
    const key = `${wanted.toLowerCase()}|${pos ?? ''}`;
    const answer = known.get(key);
    if (answer) return answer;
    const parameters = new URLSearchParams({ ...(wanted && { q: wanted }), ...(pos && { pos }) });
    const page = readOne(await apiClient.get(`${pathFor(wanted)}?${parameters}`, AUTH), readGifPage);
    known.set(key, page);
    return page;
  };
}

/** Without a query those that the service recommends. */
export const fetchGifs = gifSearch((query) => (query ? '/gifs/search' : '/gifs/featured'));

/** Pictures of other sites come through our server, so that nobody outside learns who looks at them, and when. */
export function gifMediaUrl(url: string): string {
  const parsed = parseUrl(url);
  if (parsed?.protocol !== 'https:' || parsed.host === parseUrl(settings.apiBaseUrl)?.host) return url;
  // Half a character, which a message may hold, has no encoded form.
  const whole = url.replace(/\p{Surrogate}/gu, '\uFFFD');
  return `${settings.apiBaseUrl}/gifs/media?u=${encodeURIComponent(whole)}`;
}
