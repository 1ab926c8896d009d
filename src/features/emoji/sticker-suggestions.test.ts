import { expect, test } from 'vitest';
import type { Sticker, StickerPack } from '@/model/types/stickers';
import { loneEmoji } from './lone-emoji';
import { suggestStickers } from './suggested-stickers';

test.each([
  ['👍', '👍'],
  [' 👍🏽\n', '👍🏽'],
  ['7\uFE0F\u20E3', '7\uFE0F\u20E3'],
  ['🇷🇺', '🇷🇺'],
  ['\u2764\uFE0F\u200D\u{1F525}', '\u2764\uFE0F\u200D\u{1F525}'],
  ['👍👍', null],
  ['👍 да', null],
  ['7', null],
  ['🇷', null],
  ['  ', null],
  // One emoji, but too long for a sticker search.
  ['\u{1F469}\u{1F3FD}\u200D\u2764\uFE0F\u200D\u{1F48B}\u200D\u{1F469}\u{1F3FD}\u200D\u{1F466}', null],
])('the single emoji that makes up %j is %j', (text, emoji) => {
  expect(loneEmoji(text)).toBe(emoji);
});

const sticker = (id: string, emojis: string): Sticker => ({
  id,
  emojis,
  packId: 'pack',
  width: 512,
  height: 512,
  mime: 'image/webp',
});
const link = (id: string) => ({ id, url: `https://example.com/${id}`, width: 512, height: 512 });
const createPacks = (...stickers: Sticker[]) => [{ stickers } as StickerPack];
const suggestIds = (emoji: string, packs: StickerPack[], found: string[]) =>
  suggestStickers(emoji, packs, found.map(link)).map(({ id }) => id);

test('installed stickers come first, without duplicates, whatever variant of the emoji they use', () => {
  const packs = createPacks(
    sticker('heart', '😀\u2764\uFE0F'),
    sticker('none', ''),
    sticker('thumb', '👍🏽'),
  );
  expect(suggestIds('\u2764', packs, ['found', 'heart', 'gifs:1'])).toEqual(['heart', 'found', 'gifs:1']);
  expect(suggestIds('👍', packs, [])).toEqual(['thumb']);
});

test('at most 48 stickers are suggested', () => {
  const many = Array.from({ length: 60 }, (_, index) => sticker(`${index}`, '👍'));
  expect(suggestIds('👍', createPacks(...many), ['found'])).toEqual(many.slice(0, 48).map(({ id }) => id));
});
