import { beforeEach, expect, test, vi } from 'vitest';
import { PanelScroll } from './panel-scroll';

let scroll: PanelScroll;
beforeEach(() => {
  vi.useFakeTimers();
  scroll = new PanelScroll();
});

const drag = (offsets: number[], mayGrow = true) => {
  scroll.touch();
  return offsets.map((offset) => scroll.moved(offset, mayGrow));
};

test.each([
  ['onward into the list', [10, 20, 40], true, ['hide', 'hide', 'hide'], true],
  ['not beyond the pull', [10, 20], true, ['hide', 'hide'], false],
  ['by small steps', [5, 11, 17, 23, 29], true, [null, null, null, null, null], false],
  ['onward, then back', [40, 80, 70], true, ['hide', 'hide', 'show'], false],
  ['back to the top', [40, 0], true, ['hide', 'show'], false],
  ['where nothing grows', [40, 80], false, ['hide', 'hide'], false],
])('a drag %s', (_, offsets, mayGrow, changes, grows) => {
  expect(drag(offsets, mayGrow)).toEqual(changes);
  expect(scroll.release()).toBe(grows);
  expect(scroll.release()).toBe(false);
});

test('a list that moves by itself changes nothing, unless it was just thrown', () => {
  expect(scroll.moved(100, true)).toBeNull();
  scroll.touch();
  scroll.release();
  expect(scroll.moved(200, true)).toBe('hide');
  vi.advanceTimersByTime(1800);
  expect(scroll.moved(100, true)).toBeNull();
});

test('the list is not heard while the panel changes its size, and goes on from where it then is', () => {
  scroll.settle();
  expect(drag([100])).toEqual([null]);
  vi.advanceTimersByTime(500);
  expect(scroll.moved(104, true)).toBeNull();
  expect(scroll.moved(120, true)).toBe('hide');
});
