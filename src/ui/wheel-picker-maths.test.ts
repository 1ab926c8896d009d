import { expect, test } from 'vitest';
import { baseRow, findRowOfOption, snapToOption } from './wheel-picker-maths';

const HOURS = { size: 24, loop: true };
const UNITS = { size: 4, loop: false };
const base = baseRow(HOURS);

test.each([
  ['rests between two rows', UNITS, 1.5, true, { row: 2, option: 2, jumpTo: null }],
  ['is pulled past the end', UNITS, 4.2, false, { row: 3, option: 3, jumpTo: null }],
  ['stays in the middle copy', HOURS, base + 23, true, { row: base + 23, option: 23, jumpTo: null }],
  ['is released two copies away', HOURS, base + 53, false, { row: base + 53, option: 5, jumpTo: null }],
  ['stops two copies away', HOURS, base + 53, true, { row: base + 5, option: 5, jumpTo: base + 5 }],
])('a wheel that %s', (_case, wheel, scrolled, isAtRest, expected) => {
  expect(snapToOption(wheel, scrolled, isAtRest)).toEqual(expected);
});

test.each([
  ['23 to 0: one row forward', HOURS, base + 23, 0, { row: base + 24, jumpTo: null, needsScroll: true }],
  ['0 to 23: one row back', HOURS, base, 23, { row: base - 1, jumpTo: null, needsScroll: true }],
  ['0 to 12: half a turn forward', HOURS, base, 12, { row: base + 12, jumpTo: null, needsScroll: true }],
  ['its own change: nothing', HOURS, base + 30, 6, { row: base + 30, jumpTo: null, needsScroll: false }],
  ['from far out: back first', HOURS, base + 72, 1, { row: base + 1, jumpTo: base, needsScroll: true }],
  ['first render: nothing', HOURS, null, 7, { row: base + 7, jumpTo: null, needsScroll: false }],
  ['without a loop: all the way', UNITS, 3, 0, { row: 0, jumpTo: null, needsScroll: true }],
])('a wheel follows its value, %s', (_case, wheel, shown, option, expected) => {
  expect(findRowOfOption(wheel, shown, option)).toEqual(expected);
});
