import { expect, test } from 'vitest';
import { areNeighbours, compareSequences } from './chain';

test.each([
  [{ sequence: '10', prevSequence: '7' }, { sequence: '7' }, true],
  [{ sequence: '10', prevSequence: '7' }, { sequence: '9' }, false],
  [{ sequence: '10' }, { sequence: '9' }, true],
  [{ sequence: '10', prevSequence: null }, { sequence: '8' }, false],
])('%o follows %o: %s', (newer, older, expected) => {
  expect(areNeighbours(newer, older)).toBe(expected);
});

test('sequences compare as numbers of any length', () => {
  expect(compareSequences('9', '10')).toBe(-1);
  expect(compareSequences('90071992547409931', '90071992547409930')).toBe(1);
});
