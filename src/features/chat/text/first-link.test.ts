import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { firstLinkOf } from './first-link';

test.each([
  ['без ссылок', null],
  ['смотри example.com/a?b=1.', null],
  ['смотри www.example.com/a, там всё', 'https://www.example.com/a'],
  ['[url=https://example.com/b]карта[/url] и https://example.com/c', 'https://example.com/b'],
  [`${settings.shortLinkSite}/@igor и https://example.com/c`, 'https://example.com/c'],
  ['https://bots.example/bot_0123456789abcdefghijklmn/getMe', null],
])('%s leads to %s', (text, link) => expect(firstLinkOf(text)).toBe(link));
