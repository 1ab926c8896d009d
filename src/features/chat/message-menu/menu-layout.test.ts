import { expect, test } from 'vitest';
import { layoutMenu } from './menu-layout';

const PHONE = { width: 390, top: 70, bottom: 700 };

test.each([
  ['below a press in the upper half', { x: 100, y: 200 }, 4, 208],
  ['above a press near the bottom', { x: 100, y: 690 }, 4, 690 - 8 - 208],
  ['never over the header and the reactions', { x: 100, y: 80 }, 12, 134],
])('the menu stands %s', (_name, press, items, top) => {
  const { card, pill } = layoutMenu(press, items, true, PHONE);
  expect(card.top).toBe(top);
  expect(pill.top).toBe(top - 64);
  expect(card.top + card.maxHeight).toBeLessThanOrEqual(PHONE.bottom);
  expect(card.left).toBeGreaterThanOrEqual(12);
});
