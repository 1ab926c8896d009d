import { expect, test } from 'vitest';
import { getDisplayName } from '../people';
import { readReaction } from './messages';
import { readPerson } from './people';

test.each([
  ['\u200B\u2060\uFE0F', 'anna_b'],
  [' \u3164 ', 'anna_b'],
  ['\u202EАннa', 'Аннa'],
  ['Анна\r\n\nв сети', 'Анна в сети'],
  ['Анна 👩‍🚀', 'Анна 👩‍🚀'],
])('a user named %j is displayed as %s', (displayName, shown) => {
  const person = readPerson({ id: 'a', username: 'anna_b', displayName });
  expect(person && getDisplayName(person)).toBe(shown);
});

test('words are not accepted as a reaction', () => {
  expect(readReaction({ userId: 'a', emoji: 'Продам гараж' })).toBeNull();
  expect(readReaction({ userId: 'a', emoji: '👍🏽' })?.emoji).toBe('👍🏽');
});
