import { expect, test } from 'vitest';
import { deleteBackward } from './backspace';

const ZERO_WIDTH_JOINER = '\u200d';

test.each([
  ['a letter', 'ab', 'c'],
  ['a letter with two accents', 'x', 'e\u0301\u0302'],
  ['a thumb', 'x', '👍'],
  ...['🏻', '🏼', '🏽', '🏾', '🏿'].map((tone) => [`a thumb in ${tone}`, 'x', `👍${tone}`]),
  ['a key cap', '', '1\ufe0f\u20e3'],
  ['a red heart', '', '\u2764\ufe0f'],
  ['the last of two flags', '🇷🇺', '🇺🇸'],
  ['the last two of three flag letters', '🇷', '🇺🇺'],
  ['a family', 'x', ['👨', '👩', '👧'].join(ZERO_WIDTH_JOINER)],
  ['a burning heart', '', ['\u2764\ufe0f', '🔥'].join(ZERO_WIDTH_JOINER)],
  ['a programmer with a skin tone', '', ['👩🏽', '💻'].join(ZERO_WIDTH_JOINER)],
  ['a pirate flag', '', ['🏴', '\u2620\ufe0f'].join(ZERO_WIDTH_JOINER)],
  ['a letter that an emoji is joined to', '', ['a', '👍'].join(ZERO_WIDTH_JOINER)],
  ['an emoji after a joiner that joins nothing', ZERO_WIDTH_JOINER, '👍'],
  ['a joiner at the end', 'a', ZERO_WIDTH_JOINER],
  ['half a surrogate pair', 'a', '\udc4d'],
  ['nothing', '', ''],
])('one backspace deletes %s', (_, remaining, deleted) => {
  const text = remaining + deleted;
  expect(deleteBackward(text, text.length, text.length)).toEqual({
    text: remaining,
    cursor: remaining.length,
  });
});

test.each([
  ['a selection', 1, 3, 'hlo', 1],
  ['a selection of everything', 0, 5, '', 0],
  ['a caret at the start', 0, 0, 'hello', 0],
  ['a caret beyond the end', 10, 10, 'hell', 4],
  ['a selection that ends before its start', 3, 1, 'helo', 2],
])('backspace with %s, from %i to %i', (_, start, end, text, cursor) => {
  expect(deleteBackward('hello', start, end)).toEqual({ text, cursor });
});
