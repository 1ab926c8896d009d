import { readdirSync } from 'node:fs';
import { expect, test } from 'vitest';
import { ALL_EMOJIS } from './emoji-table';
import {
  notoEmojiCode,
  PANEL_EMOJIS,
  POPULAR_NOTO_EMOJIS,
  SEARCHABLE_NOTO_EMOJIS,
  splitNotoEmojiOnlyText,
} from './noto-emoji';

const HEART = '\u2764\ufe0f';
const BURNING_HEART = `${HEART}\u200d🔥`;

test('every emoji in the panel and every animated one has an image, and no image is unused', () => {
  const expected = new Set([...SEARCHABLE_NOTO_EMOJIS, ...ALL_EMOJIS.map(({ emoji }) => emoji)]);
  expect([...PANEL_EMOJIS].sort()).toEqual([...expected].sort());
  const images = readdirSync('assets/emoji').filter((name) => name.endsWith('.webp'));
  expect(images.sort()).toEqual([...PANEL_EMOJIS].map((emoji) => `${notoEmojiCode(emoji)}.webp`).sort());
});

test('the emoji sets are complete', () => {
  const sizes = [PANEL_EMOJIS, SEARCHABLE_NOTO_EMOJIS, POPULAR_NOTO_EMOJIS].map(({ size }) => size);
  expect(sizes).toEqual([335, 266, 189]);
  const popular = ['🔔', '😰', '💩', '🏸'].filter((emoji) => POPULAR_NOTO_EMOJIS.has(emoji));
  expect(popular).toEqual(['🔔', '😰']);
});

test.each([
  ['', null],
  [' \n ', null],
  [' 😀 😀 ', ['😀', '😀']],
  ['😀\n👍', ['😀', '👍']],
  [BURNING_HEART, [BURNING_HEART]],
  [`${HEART}🔥`, [HEART, '🔥']],
  ['\u2764', null],
  ['👍🏽', null],
  ['😀a', null],
  ['💸', null],
  ['👍\u200d', null],
  ['😀😀😀😀😀😀👍', ['😀', '😀', '😀', '😀', '😀', '😀', '👍']],
])('splitting the text %j into emoji returns %j', (text, emojis) => {
  expect(splitNotoEmojiOnlyText(text)).toEqual(emojis);
});
