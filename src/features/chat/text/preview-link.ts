import { parseMarkup } from '@/model/markup';
import { segmentMarkup } from '@/model/markup-render';
import { stripQuoteRange } from '@/model/quote-range';
import { settings } from '@/settings';
import { getProfileLinkUsername, splitTextTokens } from './text-tokens';

/** In URLs, a bot's token may start with "bot" twice, so "bot_" becomes "(?:bot){1,2}_". */
const TOKEN_PREFIXES = settings.accessTokenPrefixes.map((prefix) =>
  prefix.replace(/^(.+)_$/, '(?:$1){1,2}_'),
);
/** URLs with an access token get no preview: they must not be sent to anyone. */
const HAS_TOKEN = new RegExp(`/(?:${TOKEN_PREFIXES.join('|')})[A-Za-z0-9_-]{20,}(?:[/?#]|$)`);

/** Longer links lead neither to a profile nor to a page worth previewing. */
const MAX_LINK_LENGTH = 2000;

/** Returns the link that a message previews: the first to a profile, or else the first to a web page. */
export function findPreviewLink(markup: string): { username: string } | { page: string } | null {
  if (!/https?:|www\./i.test(markup)) return null;
  let page: string | undefined;
  for (const { text, url } of segmentMarkup(parseMarkup(stripQuoteRange(markup)))) {
    const links = url
      ? [url]
      : splitTextTokens(text).flatMap((token) => (token.kind === 'link' ? token.url : []));
    for (const link of links) {
      if (link.length > MAX_LINK_LENGTH) continue;
      const username = getProfileLinkUsername(link);
      if (username) return { username };
      if (!HAS_TOKEN.test(link) && /^https?:/i.test(link)) page ??= link;
    }
  }
  return page ? { page } : null;
}
