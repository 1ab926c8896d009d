// @vitest-environment jsdom
import { act, createElement, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import type { TimelineEntry } from './entries';
import { TimelineList } from './timeline-list.web';
import type { TimelineListHandle } from './timeline-list-types';

vi.mock('expo-router', () => ({ useIsFocused: () => true }));
vi.mock('@/ui/lost-focus.web', () => ({ useFocusHeir() {} }));
vi.mock('./slide-in.web', () => ({ stopSliding: () => 0 }));
vi.mock('./estimate-height', () => ({ estimateHeight: () => 50 }));

/** Has yet to tell of any height. */
class SlowObserver {
  observe() {}
  unobserve() {}
  disconnect() {}
}

const { show } = openPage();

test('whoever goes to a found message while he still scrolls has not scrolled there', () => {
  vi.useFakeTimers();
  vi.stubGlobal('ResizeObserver', SlowObserver);
  vi.spyOn(Element.prototype, 'clientWidth', 'get').mockReturnValue(400);
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockReturnValue(500);
  const rowHeight = vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockReturnValue(50);
  const list = createRef<TimelineListHandle>();
  const onReport = vi.fn();
  const entries = Array.from({ length: 100 }, (_, index) => ({ key: String(index) }) as TimelineEntry);
  show(
    createElement(TimelineList, {
      ...{ ref: list, entries, start: null, followsEnd: true, hasSenders: false, coveredTop: 0, endRoom: 0 },
      ...{ footer: null, renderEntry: () => null, onReport, onReaderMove() {} },
    }),
  );
  const nextFrame = () => act(() => vi.advanceTimersToNextFrame());
  nextFrame();

  rowHeight.mockReturnValue(90);
  const scroller = document.querySelector('[role=log]')!;
  act(() => {
    scroller.dispatchEvent(new Event('wheel', { bubbles: true }));
    scroller.dispatchEvent(new Event('scroll'));
  });
  nextFrame();
  expect(onReport).toHaveBeenLastCalledWith(expect.objectContaining({ isByHand: true, isEstimated: true }));

  list.current!.place({ key: '10', top: 0 });
  nextFrame();
  expect(onReport).toHaveBeenLastCalledWith(expect.objectContaining({ isByHand: false }));
});
