import { expect, test } from 'vitest';
import { chatListWidth, largestChatListWidth, wideFeedGeometry } from './wide-measures';

test.each([
  [700, 340, 312],
  [1000, 400, 612],
  [1001, 400, 613],
  [1100, 440, 700],
  [2000, 440, 700],
  [650, 340, 340],
])('in a window of %d the chat list is %d wide, at most %d', (width, list, largest) => {
  expect(chatListWidth(width)).toBe(list);
  expect(largestChatListWidth(width)).toBe(largest);
});

test.each([
  [340, { panel: false, columnWidth: 320, columnLeft: 10, labels: false }],
  [700, { panel: false, columnWidth: 668, columnLeft: 16, panelLeft: 708, labels: false }],
  [1099, { panel: false, columnWidth: 720, columnLeft: 190 }],
  [1100, { panel: true, columnWidth: 720, columnLeft: 38, panelLeft: 782, labels: false }],
  [1500, { panel: true, columnWidth: 720, columnLeft: 238, panelLeft: 982, labels: true }],
])('the layout of the feed fits a window %d wide', (width, expected) => {
  expect(wideFeedGeometry(width, 0)).toMatchObject(expected);
});
