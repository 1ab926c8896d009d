import { expect, test } from 'vitest';
import { searchEmojis, suggestEmojisForWord } from './emoji-search';
import { ALL_EMOJIS, EMOJI_CATEGORIES } from './emoji-table';

const joinEmojis = (entries: { emoji: string }[]) => entries.map(({ emoji }) => emoji).join(' ');

test.each([
  ['', '', ''],
  ['  ', '', ''],
  ['ok', '👍 👌 💔 👀 🍪 📚', '👍 👌'],
  ['target', '🎯 🎯', '🎯'],
  ['цель', '🎯 🎯', '🎯'],
  ['lol', '😆 🤣 😂', '😆 🤣 😂'],
  [' LOL ', '😆 🤣 😂', '😆 🤣 😂'],
  ['СМЕХ', '😆 🤣 😂', '😆 🤣 😂'],
  ['слезы', '', ''],
  ['слёзы', '😂 😢 😭', '😂 😢 😭'],
  ['eyes', '😍 🥺 😻 👀', '😍 🥺 😻 👀'],
  ['heart e', '😍 😻', ''],
  ['eye ro', '🙄', ''],
  ['american', '🏈', '🏈'],
  ['огонь', '🔥', '🔥'],
])('"%s" finds %s, and suggests %s while being typed', (text, found, suggested) => {
  expect(joinEmojis(searchEmojis(text))).toBe(found);
  expect(joinEmojis(suggestEmojisForWord(text))).toBe(suggested);
});

test('a letter suggests the first of many matching emoji, without duplicates', () => {
  const all = joinEmojis(suggestEmojisForWord('s', 400)).split(' ');
  expect(all.length).toBeGreaterThan(24);
  expect(new Set(all).size).toBe(all.length);
  expect(joinEmojis(suggestEmojisForWord('s')).split(' ')).toEqual(all.slice(0, 24));
});

test('every emoji has lower-case keywords, English before Russian', () => {
  expect(EMOJI_CATEGORIES.map(({ emojis }) => emojis.length)).toEqual([97, 44, 21, 25, 50, 38, 24, 33]);
  const tagPattern = /^([a-z ]+)(,[a-z ]+)*(,[а-яё -]+)+$/;
  const exceptions = ALL_EMOJIS.filter(
    ({ tags }) => !tagPattern.test(tags.join()) || new Set(tags).size < tags.length,
  );
  expect(joinEmojis(exceptions)).toBe('🏈');
});
