import { expect, test } from 'vitest';
import { isAllowedName, joinAlias, splitAlias } from './alias-names';

test.each(['Анна', 'Анна Мария Петрова', ''])('%j is unchanged after being split and joined', (alias) => {
  expect(joinAlias(...splitAlias(alias))).toBe(alias || null);
});

test.each([
  ['Мария Петрова', '', true],
  ['А.Б.', '', true],
  ['Анна-Мария', '', false],
  ['Анна-Мария', 'Анна-Мария', true],
])('%j can replace the name %j: %s', (text, originalName, isAllowed) => {
  expect(isAllowedName(text, originalName)).toBe(isAllowed);
});
