import { parseUrl } from '@/model/contents/gif-link';
import { settings } from '@/settings';

/** Pictures of other sites come through our server, so that nobody outside learns who looks at them, and when. */
export function gifMediaUrl(url: string): string {
  const parsed = parseUrl(url);
  if (parsed?.protocol !== 'https:' || parsed.host === parseUrl(settings.apiBaseUrl)?.host) return url;
  return `${settings.apiBaseUrl}/gifs/media?u=${encodeURIComponent(url)}`;
}
