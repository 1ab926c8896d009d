import { expect, test } from 'vitest';
import {
  areNeighbours,
  bySequenceAscending,
  compareSequences,
  highestSequence,
  lowestSequence,
} from './chain';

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

test('100 is newer than 9 and 10, in whatever order they arrive', () => {
  for (const sequences of [
    ['9', '10', '100'],
    ['100', '9', '10'],
    ['10', '100', '9'],
  ]) {
    expect([highestSequence(sequences), lowestSequence(sequences)]).toEqual(['100', '9']);
    const links = sequences.map((sequence) => ({ sequence })).sort(bySequenceAscending);
    expect(links.map(({ sequence }) => sequence)).toEqual(['9', '10', '100']);
  }
});
