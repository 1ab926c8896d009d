import { expect, test } from 'vitest';
import { getPopupPosition } from './popup-position';

const INSETS = { top: 40, bottom: 20 };
const row = (y: number, width = 358) => ({ x: 16, y, width, height: 60 });

test.each([
  ['below the row', row(100), { width: 390, height: 844 }, { width: 310, left: 56, top: 160 }],
  ['above a row near the bottom', row(700), { width: 390, height: 844 }, { width: 310, left: 56, top: 400 }],
  ['within a short window', row(200), { width: 390, height: 400 }, { width: 310, left: 56, top: 48 }],
  [
    'within a window that was rotated and now ends above the row',
    row(700),
    { width: 667, height: 375 },
    { width: 310, left: 56, top: 48 },
  ],
  ['within a narrow window', row(100, 268), { width: 300, height: 844 }, { width: 284, left: 8, top: 160 }],
])('the popup opens %s', (_case, anchor, window, position) => {
  expect(getPopupPosition(anchor, window, INSETS)).toEqual(position);
});
