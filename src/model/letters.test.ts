import { expect, test } from 'vitest';
import { letterEnd, letterStart, previewOf } from './letters';

test.each([
  ['an emoji', 'a😀b', 2, 1, 3],
  ['a skin tone', 'a👍🏽b', 3, 1, 5],
  ['a family', 'a👨‍👩‍👧b', 6, 1, 9],
  ['an accent', 'ae\u0301b', 2, 1, 3],
  ['a letter', 'abc', 1, 1, 1],
])('a cut within %s moves to its ends', (_, text, place, start, end) => {
  expect([letterStart(text, place), letterEnd(text, place)]).toEqual([start, end]);
});

test('a preview keeps the beginning of a long text, and short ones as they are', () => {
  expect(previewOf('a'.repeat(300))).toHaveLength(300);
  expect(previewOf(`a${'😀'.repeat(1000)}`)).toBe(`a${'😀'.repeat(149)}`);
});
