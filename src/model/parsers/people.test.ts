import { expect, test } from 'vitest';
import { getDisplayName } from '../people';
import { parseReaction } from './messages';
import { parsePerson } from './people';

test.each([
  ['\u200B\u2060\uFE0F', 'anna_b'],
  [' \u3164 ', 'anna_b'],
  ['\u202EАннa', 'Аннa'],
  ['Анна\r\n\nв сети', 'Анна в сети'],
  ['Анна 👩‍🚀', 'Анна 👩‍🚀'],
])('a user named %j is displayed as %s', (displayName, shown) => {
  const person = parsePerson({ id: 'a', username: 'anna_b', displayName });
  expect(person && getDisplayName(person)).toBe(shown);
});

test('words are not accepted as a reaction', () => {
  expect(parseReaction({ userId: 'a', emoji: 'Продам гараж' })).toBeNull();
  expect(parseReaction({ userId: 'a', emoji: '👍🏽' })?.emoji).toBe('👍🏽');
});
