import { parseMarkup } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';
import { settings } from '@/settings';
import { getProfileLinkUsername, splitTextTokens } from './text-tokens';

/** An address that holds an access token must reach nobody else. */
const HAS_TOKEN = new RegExp(`/(?:${settings.accessTokenPrefixes.join('|')})[A-Za-z0-9_-]{20,}(?:/|$)`);

/** The first web page that a text leads to. Links to profiles are none. */
export function firstLinkOf(markup: string): string | null {
  if (!/https?:|www\./i.test(markup)) return null;
  for (const { text, url } of segmentMarkup(parseMarkup(markup))) {
    const links = url
      ? [url]
      : splitTextTokens(text).flatMap((token) => (token.kind === 'link' ? token.url : []));
    const page = links.find(
      (link) => !getProfileLinkUsername(link) && !HAS_TOKEN.test(link) && /^https?:/i.test(link),
    );
    if (page) return page;
  }
  return null;
}
