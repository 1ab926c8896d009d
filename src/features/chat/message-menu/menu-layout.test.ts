import { expect, test } from 'vitest';
import { layoutMenu } from './menu-layout';

const PHONE = { width: 390, top: 70, bottom: 700, spare: 64 };
const WIDE = { width: 840, top: 70, bottom: 700, spare: 64 };
/** Height of the header, the reactions and their search field. */
const MIN_TOP = 70 + 64 + 48;
const GAP = 8;
const FOUR_ITEMS = 4 * 48 + 16;

test.each([
  ['below a tap in the upper half', { x: 100, y: 200 }, 4, PHONE, 200 + GAP],
  ['above a tap near the bottom', { x: 100, y: 690 }, 4, PHONE, 690 - GAP - FOUR_ITEMS],
  ['never over the header and the reactions', { x: 100, y: 80 }, 12, PHONE, MIN_TOP],
  ['in the pane at its right edge', { x: 830, y: 300 }, 6, WIDE, 300 + GAP],
  ['in the middle without a tap', { x: null, y: null }, 4, PHONE, (MIN_TOP + 700) / 2 + GAP],
])('the menu is %s', (_name, press, items, space, top) => {
  const content = { items, extraHeight: 0, canReact: true, hasReaders: true };
  const { card, wideCard, pill } = layoutMenu(press, content, space);
  expect(card.top).toBe(top);
  expect(pill.top).toBe(top - 64);
  expect(card.top + card.maxHeight).toBeLessThanOrEqual(space.bottom);
  for (const { left, width } of [card, wideCard, pill]) {
    expect(left).toBeGreaterThanOrEqual(4);
    expect(left + width).toBeLessThanOrEqual(space.width - 12);
  }
});

test.each([
  ['on a small phone', 560, 5.5],
  ['in a window with large text', 314, 2.5],
])('a menu that scrolls ends in the middle of an item %s', (_name, window, visibleItems) => {
  const space = { width: 390, top: 69, bottom: window - 72, spare: 64 };
  const content = { items: 7, extraHeight: 0, canReact: true, hasReaders: false };
  const { card, pill } = layoutMenu({ x: 100, y: 200 }, content, space);
  expect((card.maxHeight - 16) / 48).toBe(visibleItems);
  expect(card.top + card.maxHeight).toBeLessThanOrEqual(window - 8);
  expect(pill.top).toBeGreaterThanOrEqual(space.top);
});
