import { expect, test } from 'vitest';
import { settings } from '@/settings';
import { STICKER_PACK_LINK_PATTERN, stickerPackLink } from './pack-links';

const ID = '0f8fad5b-d9cb-469f-a165-70867728950e';
const SITE = settings.shortLinkSite;
const WWW = SITE.replace('://', '://www.');

test.each([
  ['as it is shared', stickerPackLink(ID), ID],
  ['with www and a trailing slash', `${WWW}/getstickers/${ID}/`, ID],
  ['in capitals', `${SITE}/getstickers/${ID}`.toUpperCase(), ID.toUpperCase()],
  ['with a query', `${SITE}/getstickers/${ID}?from=chat`, undefined],
  ['with a shorter id', `${SITE}/getstickers/${ID.slice(1)}`, undefined],
  ['with a longer id', `${SITE}/getstickers/${ID}0`, undefined],
  ['to another subdomain', `${SITE.replace('://', '://evil.')}/getstickers/${ID}`, undefined],
  ['to another site', `https://elsewhere.example/getstickers/${ID}`, undefined],
])('a link %s (%s) has the pack id %s', (_, link, id) => {
  expect(STICKER_PACK_LINK_PATTERN.exec(link)?.[1]).toBe(id);
});
