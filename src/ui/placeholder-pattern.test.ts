import { expect, test } from 'vitest';
import { placeholderPattern } from './placeholder-pattern';

test('a seed always gives the same colours', () => {
  const { baseColor, blobs } = placeholderPattern('abc');
  expect(baseColor).toBe('hsl(352, 10%, 13%)');
  expect(blobs.map(({ backgroundColor }) => backgroundColor)).toEqual([
    'hsl(64, 12%, 33%)',
    'hsl(133, 12%, 25%)',
    'hsl(161, 12%, 20%)',
  ]);
  const [first] = blobs;
  expect(Number.parseFloat(first!.width)).toBeCloseTo(109.39, 2);
  expect(Number.parseFloat(first!.left)).toBeCloseTo(11.95, 2);
  expect(Number.parseFloat(first!.top)).toBeCloseTo(32.24, 2);
  expect(first!.opacity).toBeCloseTo(0.637, 3);
  expect(placeholderPattern('').baseColor).toBe('hsl(216, 10%, 13%)');
});
