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
  [
    'a drag into the list hides the buttons and expands the panel',
    [10, 20, 40],
    true,
    ['hide', 'hide', 'hide'],
    true,
  ],
  ['a short drag hides the buttons, but does not expand the panel', [10, 20], true, ['hide', 'hide'], false],
  ['a drag in small steps changes nothing', [5, 11, 17, 23, 29], true, [null, null, null, null, null], false],
  [
    'a drag into the list and back shows the buttons again, and does not expand the panel',
    [40, 80, 70],
    true,
    ['hide', 'hide', 'show'],
    false,
  ],
  ['a drag back to the top shows the buttons again', [40, 0], true, ['hide', 'show'], false],
  ['a drag in a panel that cannot expand only hides the buttons', [40, 80], false, ['hide', 'hide'], false],
])('%s', (_, offsets, canExpand, changes, expands) => {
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

test('a list that closes during a drag or right after one does not affect the next one', () => {
  drag([40]);
  scroll.endDrag();
  drag([80]);
  scroll.reset();
  expect(scroll.handleScroll(40, true)).toBeNull();
  scroll.startDrag();
  expect(scroll.endDrag()).toBe(false);
});

test('scrolling is ignored while the panel resizes, and continues from the new offset', () => {
  scroll.ignoreResize();
  expect(drag([100])).toEqual([null]);
  vi.advanceTimersByTime(500);
  expect(scroll.handleScroll(104, true)).toBeNull();
  expect(scroll.handleScroll(120, true)).toBe('hide');
});
