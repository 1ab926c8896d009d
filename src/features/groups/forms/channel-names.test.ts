import { expect, test } from 'vitest';
import { cleanChannelUsernameInput, isValidChannelUsername } from './channel-names';

test.each([
  ['abc', false],
  ['abcd', true],
  ['a'.repeat(32), true],
  ['a'.repeat(33), false],
  ['a.bcd', false],
  ['канал', false],
  ['News_24-7', true],
  ['news\n', false],
])('%j is a valid public name: %s', (name, isValid) => {
  expect(isValidChannelUsername(name)).toBe(isValid);
});

test('a pasted handle loses its whitespace and leading @ signs', () => {
  expect(cleanChannelUsernameInput(' @@my news@x\n')).toBe('mynews@x');
});
