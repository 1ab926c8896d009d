import { beforeEach, expect, test, vi } from 'vitest';
import { PanelScroll } from './panel-scroll';

let scroll: PanelScroll;
beforeEach(() => {
  vi.useFakeTimers();
  scroll = new PanelScroll();
});

const drag = (offsets: number[], canExpand = true) => {
  scroll.startDrag();
  return offsets.map((offset) => scroll.handleScroll(offset, canExpand));
};

test.each([
  ['into the list', [10, 20, 40], true, ['hide', 'hide', 'hide'], true],
  ['that is too short to expand it', [10, 20], true, ['hide', 'hide'], false],
  ['in small steps', [5, 11, 17, 23, 29], true, [null, null, null, null, null], false],
  ['into the list, then back', [40, 80, 70], true, ['hide', 'hide', 'show'], false],
  ['back to the top', [40, 0], true, ['hide', 'show'], false],
  ['in a panel that cannot expand', [40, 80], false, ['hide', 'hide'], false],
])('the panel responds to a drag %s', (_, offsets, canExpand, changes, expands) => {
  expect(drag(offsets, canExpand)).toEqual(changes);
  expect(scroll.endDrag()).toBe(expands);
  expect(scroll.endDrag()).toBe(false);
});

test('a list that scrolls on its own changes nothing, unless it was just flung', () => {
  expect(scroll.handleScroll(100, true)).toBeNull();
  scroll.startDrag();
  scroll.endDrag();
  expect(scroll.handleScroll(200, true)).toBe('hide');
  vi.advanceTimersByTime(1800);
  expect(scroll.handleScroll(100, true)).toBeNull();
});

test('scrolling is ignored while the panel resizes, and continues from the new offset', () => {
  scroll.ignoreResize();
  expect(drag([100])).toEqual([null]);
  vi.advanceTimersByTime(500);
  expect(scroll.handleScroll(104, true)).toBeNull();
  expect(scroll.handleScroll(120, true)).toBe('hide');
});
