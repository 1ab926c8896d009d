import { expect, test } from 'vitest';
import type { EditState, EditStroke } from '@/model/types/media';
import { arrowHeadD, getImageLayers, strokePathD } from './stroke-paths';

const points = (...coordinates: [number, number][]) => coordinates.map(([x, y]) => ({ x, y }));

test.each([
  ['no points', points(), ''],
  ['a dot', points([5, 7]), 'M5 7L5.01 7'],
  ['a straight line', points([0, 0], [10, 4]), 'M0 0L10 4'],
  [
    'a curve through the midpoints',
    points([0, 0], [10, 0], [10, 10], [1e-9, 5]),
    'M0 0Q10 0 10 5Q10 10 5 7.5L0 5',
  ],
])('the SVG path of %s is correct', (_name, line, path) => expect(strokePathD(line)).toBe(path));

/** An arrow of this width has a head 20 pixels long. */
const ARROW_WIDTH = 20 / 2.2;

test.each([
  ['with one point only', points([3, 3]), ''],
  ['that ends at its start', points([3, 3], [4, 4], [3, 3]), ''],
  // The last point wobbles, but the head still points right.
  ['along its last segment', points([0, 0], [80, 0], [100, 0.5], [100, 0]), 'M82.679 10L100 0L82.679 -10'],
  ['shorter than its head', points([96, 0], [100, 0]), 'M82.679 10L100 0L82.679 -10'],
])('an arrow %s has the right head', (_name, line, path) => {
  const numbers = (text: string) => text.match(/-?[\d.]+/g)?.map(Number) ?? [];
  const head = numbers(arrowHeadD(line, ARROW_WIDTH));
  expect(head).toHaveLength(numbers(path).length);
  for (const [index, value] of numbers(path).entries()) expect(head[index]).toBeCloseTo(value, 0);
});

test('blur is below the lines, and has no effect without a blurred copy', () => {
  const stroke = (tool: EditStroke['tool']): EditStroke => ({
    tool,
    color: '#FF3B30',
    width: 4,
    points: points([0, 0], [50, 0]),
  });
  const state: EditState = {
    uri: 'photo',
    width: 100,
    height: 100,
    blurUri: 'blurred',
    strokes: [stroke('pen'), stroke('blur')],
  };
  expect(getImageLayers(state, stroke('arrow'))).toEqual({
    revealed: { uri: 'blurred', lines: [{ path: 'M0 0L50 0', width: 4, color: '#FFFFFF' }] },
    lines: [
      { path: 'M0 0L50 0', width: 4, color: '#FF3B30' },
      { path: 'M0 0L50 0', width: 4, color: '#FF3B30' },
      { path: expect.stringContaining('L50 0L'), width: 4, color: '#FF3B30' },
    ],
  });
  expect(getImageLayers({ ...state, blurUri: null })).toEqual({ lines: [expect.anything()] });
});
