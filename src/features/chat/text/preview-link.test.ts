import { expect, test } from 'vitest';
import { appendQuoteRange } from '@/model/quote-range';
import { settings } from '@/settings';
import { findPreviewLink } from './preview-link';

test.each([
  ['без ссылок', null],
  ['смотри example.com/a?b=1.', null],
  ['смотри www.example.com/a, там всё', { page: 'https://www.example.com/a' }],
  ['[url=https://example.com/b]карта[/url] и https://example.com/c', { page: 'https://example.com/b' }],
  [`https://example.com/c и ${settings.shortLinkSite}/@Igor`, { username: 'Igor' }],
  [appendQuoteRange('да: https://example.com/d', { start: 1, length: 2 }), { page: 'https://example.com/d' }],
  ['https://bots.example/bot_0123456789abcdefghijklmn/getMe', null],
  ['https://bots.example/bot_0123456789abcdefghijklmn?a', null],
  ['https://bots.example/botbot_0123456789abcdefghijklmn/getMe', null],
  [`https://example.com/${'a'.repeat(2000)}`, null],
  [`${settings.shortLinkSite}/@${'a'.repeat(2000)}`, null],
])('the message "%s" previews the link %o', (text, link) => expect(findPreviewLink(text)).toEqual(link));
