import { parseMarkup } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';
import { stripQuoteRange } from '@/model/quote-range';
import { settings } from '@/settings';
import { getProfileLinkUsername, splitTextTokens } from './text-tokens';

/** An address that holds an access token must reach nobody else. Before that of a bot "bot" may stand once more. */
const PREFIXES = settings.accessTokenPrefixes.map((prefix) => prefix.replace(/^(.+)_$/, '(?:$1){1,2}_'));
const HAS_TOKEN = new RegExp(`/(?:${PREFIXES.join('|')})[A-Za-z0-9_-]{20,}(?:[/?#]|$)`);

/** What is longer names nobody, and no page that somebody would know by its card. */
const LONGEST_LINK = 2000;

/** The link for which a message shows a card: the first to a profile, else the first to a web page. */
export function cardLinkOf(markup: string): { username: string } | { page: string } | null {
  if (!/https?:|www\./i.test(markup)) return null;
  let page: string | undefined;
  for (const { text, url } of segmentMarkup(parseMarkup(stripQuoteRange(markup)))) {
    const links = url
      ? [url]
      : splitTextTokens(text).flatMap((token) => (token.kind === 'link' ? token.url : []));
    for (const link of links) {
      if (link.length > LONGEST_LINK) continue;
      const username = getProfileLinkUsername(link);
      if (username) return { username };
      if (!HAS_TOKEN.test(link) && /^https?:/i.test(link)) page ??= link;
    }
  }
  return page ? { page } : null;
}
