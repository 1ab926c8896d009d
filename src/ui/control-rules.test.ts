import { expect, test } from 'vitest';
import { autoGrowHeight } from './auto-grow-height';
import { initialsOf } from './initials';
import { getHighlightBox, getHighlightTrack, type PillBox } from './pill-geometry';
import { getDragTarget } from './reorder-maths';
import { shouldCloseSheet } from './sheet-drag';

test.each([
  ['  анна  мария ветрова ', 'АМ'],
  ['Илья', 'И'],
  ['🦅 Клуб', '🦅К'],
  ['«Север» (Зеленоград)', 'СЗ'],
  ['Анна & Ко', 'АК'],
  ['10Б 🇷🇺 чат', '1🇷🇺'],
  ['👩🏽‍🚀 космос', '👩🏽‍🚀К'],
  ['‼️ Важно', '‼️В'],
  ['   ', '?'],
])('the initials of "%s" are %s', (name, initials) => {
  expect(initialsOf(name)).toBe(initials);
});

test.each([
  [30, 66],
  [100, 110],
  [900, 220],
])('a field with a text height of %d is %d high', (content, height) => {
  expect(autoGrowHeight(content, 3, 10)).toBe(height);
});

test.each([
  [0, 1.4, 1],
  [0, 1.6, 2],
  [1, 0.5, 2],
  [1, -0.5, 1],
  [0, -3, 0],
  [2, 9, 3],
])('row %d of four, dragged by %d rows, ends up at %d', (start, rows, target) => {
  expect(getDragTarget(start, rows * 68, 68, 4)).toBe(target);
});

test.each([
  [59, 0.1, false],
  [61, 0, true],
  [10, 0.9, true],
  [10, -2, false],
])('a sheet dragged by %d at speed %d closes: %s', (travel, speed, closes) => {
  expect(shouldCloseSheet(travel, speed)).toBe(closes);
});

test('the highlight moves between the tabs and stops at the ends', () => {
  const box = (width: number): PillBox => ({ x: 999, y: 2, width, height: 22 });
  const track = getHighlightTrack([box(40), undefined, box(60)], box(60));
  expect(track.map(({ x }) => x)).toEqual([0, 48, 56]);
  const twoTabs = getHighlightTrack([box(40), box(60)], box(60));
  expect(getHighlightBox(twoTabs, 0.5)).toEqual({ x: 24, y: 2, width: 50, height: 22 });
  expect(getHighlightBox(twoTabs, -0.3)).toEqual(twoTabs[0]);
  expect(getHighlightBox(twoTabs, 7)).toEqual(twoTabs[1]);
  expect(getHighlightBox([], 0)).toBeNull();
});
