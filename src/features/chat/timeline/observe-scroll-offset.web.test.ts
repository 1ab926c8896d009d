// @vitest-environment jsdom
import { elementScroll, observeElementRect, Virtualizer } from '@tanstack/react-virtual';
import { expect, test, vi } from 'vitest';
import { observeScrollOffset } from './observe-scroll-offset.web';

test('a row that grows while an iPhone is scrolling still shifts the offset if the list is hidden meanwhile', () => {
  vi.useFakeTimers();
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('iPhone');
  const element = document.createElement('div');
  const size = { clientWidth: 400, clientHeight: 500, scrollHeight: 5000, scrollTop: 0 };
  for (const name of Object.keys(size) as (keyof typeof size)[]) {
    Object.defineProperty(element, name, { get: () => size[name] });
  }
  const list = new Virtualizer<HTMLDivElement, HTMLDivElement, string>({
    count: 100,
    getItemKey: String,
    estimateSize: () => 50,
    getScrollElement: () => element,
    scrollToFn: elementScroll,
    observeElementRect,
    observeElementOffset: observeScrollOffset,
  });
  list._willUpdate();
  element.dispatchEvent(new Event('touchstart'));
  size.scrollTop = 2000;
  element.dispatchEvent(new Event('scroll'));
  element.dispatchEvent(new Event('touchend'));
  list.resizeItem(0, 90);
  Object.assign(size, { clientWidth: 0, clientHeight: 0, scrollHeight: 0, scrollTop: 0 });
  vi.advanceTimersByTime(1000);
  expect(list.scrollOffset).toBe(2040);
});
