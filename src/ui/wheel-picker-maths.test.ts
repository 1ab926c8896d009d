import { expect, test } from 'vitest';
import { baseRow, findRowOfOption, snapToOption } from './wheel-picker-maths';

const HOURS = { size: 24, loop: true };
const UNITS = { size: 4, loop: false };
const base = baseRow(HOURS);

test.each([
  ['between two rows selects the next one', UNITS, 1.5, true, { row: 2, option: 2, jumpTo: null }],
  ['pulled past the end selects the last row', UNITS, 4.2, false, { row: 3, option: 3, jumpTo: null }],
  ['in its middle copy stays', HOURS, base + 23, true, { row: base + 23, option: 23, jumpTo: null }],
  ['moving two copies away goes on', HOURS, base + 53, false, { row: base + 53, option: 5, jumpTo: null }],
  ['at rest two copies away jumps', HOURS, base + 53, true, { row: base + 5, option: 5, jumpTo: base + 5 }],
])('a wheel %s', (_case, wheel, scrolledRows, isAtRest, expected) => {
  expect(snapToOption(wheel, scrolledRows, isAtRest)).toEqual(expected);
});

test.each([
  ['23 to 0: one row forward', HOURS, base + 23, 0, { row: base + 24, jumpTo: null, needsScroll: true }],
  ['0 to 23: one row back', HOURS, base, 23, { row: base - 1, jumpTo: null, needsScroll: true }],
  ['0 to 12: half a turn forward', HOURS, base, 12, { row: base + 12, jumpTo: null, needsScroll: true }],
  ['its own change: nothing', HOURS, base + 30, 6, { row: base + 30, jumpTo: null, needsScroll: false }],
  ['from far out: back first', HOURS, base + 72, 1, { row: base + 1, jumpTo: base, needsScroll: true }],
  ['first render: nothing', HOURS, null, 7, { row: base + 7, jumpTo: null, needsScroll: false }],
  ['without a loop: all the way', UNITS, 3, 0, { row: 0, jumpTo: null, needsScroll: true }],
])('a wheel follows its value, %s', (_case, wheel, shownRow, option, expected) => {
  expect(findRowOfOption(wheel, shownRow, option)).toEqual(expected);
});
