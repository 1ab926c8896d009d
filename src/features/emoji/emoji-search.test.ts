import { expect, test } from 'vitest';
import { searchEmojis, suggestEmojisForWord } from './emoji-search';
import { ALL_EMOJIS, EMOJI_CATEGORIES } from './emoji-table';

const emojisOf = (entries: { emoji: string }[]) => entries.map(({ emoji }) => emoji).join(' ');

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
])('"%s" finds %s, and typed as a word suggests %s', (text, found, suggested) => {
  expect(emojisOf(searchEmojis(text))).toBe(found);
  expect(emojisOf(suggestEmojisForWord(text))).toBe(suggested);
});

test('of many emoji for a letter the first are suggested, each once', () => {
  const all = emojisOf(suggestEmojisForWord('s', 400)).split(' ');
  expect(all.length).toBeGreaterThan(24);
  expect(new Set(all).size).toBe(all.length);
  expect(emojisOf(suggestEmojisForWord('s')).split(' ')).toEqual(all.slice(0, 24));
});

test('every emoji is found by small letters, the English words before the Russian ones', () => {
  expect(EMOJI_CATEGORIES.map(({ emojis }) => emojis.length)).toEqual([97, 44, 21, 25, 50, 38, 24, 33]);
  const inOrder = /^([a-z ]+)(,[a-z ]+)*(,[а-яё -]+)+$/;
  const others = ALL_EMOJIS.filter(
    ({ tags }) => !inOrder.test(tags.join()) || new Set(tags).size < tags.length,
  );
  expect(emojisOf(others)).toBe('🏈');
});
