// @vitest-environment jsdom
import { act, createElement, createRef } from 'react';
import { expect, test, vi } from 'vitest';
import { setAppStateForTest } from '@/platform/app-state.node';
import { openPage } from '../../../../tests/helpers/page';
import type { TimelineEntry } from './entries';
import { stopSliding } from './slide-in.web';
import { TimelineList } from './timeline-list.web';
import type { TimelineListHandle, TimelineListProps, ViewportReport } from './timeline-list-types';
import { useFollowsEnd } from './use-follows-end';

vi.mock('expo-router', () => ({ useIsFocused: () => true }));
vi.mock('@/ui/focus-recovery.web', () => ({ useFocusFallback() {} }));
vi.mock('./slide-in.web', () => ({ slideIn() {}, getRemainingSlide: () => 0, stopSliding: vi.fn(() => 0) }));
vi.mock('./estimate-height', () => ({ estimateHeight: () => 50 }));

/** A ResizeObserver that reports only when the test calls `notify`. */
class ManualResizeObserver {
  static all: ManualResizeObserver[] = [];
  constructor(readonly notify: (entries: []) => void) {
    ManualResizeObserver.all.push(this);
  }
  observe() {}
  unobserve() {}
  disconnect() {}
}

const { show } = openPage();

const List = ({ isDetached, ...props }: Omit<TimelineListProps, 'followsEnd'> & { isDetached: boolean }) =>
  createElement(TimelineList, { ...props, followsEnd: useFollowsEnd(isDetached) });

/** From now on, frames run only when the test calls the returned function. */
function pauseFrames() {
  const callbacks = new Map<number, () => void>();
  let lastId = 0;
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => {
    callbacks.set(++lastId, callback);
    return lastId;
  });
  vi.stubGlobal('cancelAnimationFrame', (id: number) => callbacks.delete(id));
  return () => {
    for (const callback of callbacks.values()) callback();
  };
}

/** Opens a list with ten messages in view. */
function openList(start: TimelineListProps['start'] = null) {
  vi.useFakeTimers();
  vi.stubGlobal('ResizeObserver', ManualResizeObserver);
  ManualResizeObserver.all = [];
  let rowHeight = 50;
  let size = { width: 400, height: 500 };
  let isHidden = false;
  const isList = (element: Element) => element.getAttribute('role') === 'log';
  const getContentHeight = (element: Element) =>
    Number.parseFloat((element.firstElementChild as HTMLElement).style.height);
  vi.spyOn(Element.prototype, 'clientWidth', 'get').mockImplementation(() => (isHidden ? 0 : size.width));
  vi.spyOn(Element.prototype, 'clientHeight', 'get').mockImplementation(() => (isHidden ? 0 : size.height));
  vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockImplementation(function (this: Element) {
    return isHidden ? 0 : getContentHeight(this);
  });
  vi.spyOn(HTMLElement.prototype, 'offsetHeight', 'get').mockImplementation(function (this: Element) {
    return isList(this) ? size.height : rowHeight;
  });
  Element.prototype.scrollTo = function (this: Element, { top = 0, behavior }: ScrollToOptions = {}) {
    if (isHidden || behavior === 'smooth') return; // smooth scrolling has not started yet
    this.scrollTop = Math.min(top, getContentHeight(this) - size.height);
    requestAnimationFrame(() => this.dispatchEvent(new Event('scroll')));
  } as typeof Element.prototype.scrollTo;
  const list = createRef<TimelineListHandle>();
  const onReport = vi.fn<(report: ViewportReport) => void>();
  const render = (count: number, isDetached = false, first = 0, composerHeight = 0, panelHeight = 0) => {
    const entries = Array.from(
      { length: count },
      (_, index) => ({ key: String(first + index) }) as TimelineEntry,
    );
    show(
      createElement(List, {
        ref: list,
        entries,
        start,
        isDetached,
        hasSenders: false,
        coveredTop: 0,
        coveredBottom: composerHeight + panelHeight,
        panelHeight,
        footer: null,
        renderEntry: () => null,
        onReport,
        onScrollPhase() {},
      }),
    );
  };
  const wait = (time: number) => act(() => vi.advanceTimersByTime(time));
  render(100);
  wait(100);
  const scroller = document.querySelector('[role=log]')!;
  const setRowHeight = (height: number) => {
    rowHeight = height;
  };
  const scrollUp = (distance: number) =>
    act(() => {
      scroller.dispatchEvent(new Event('wheel', { bubbles: true }));
      scroller.scrollTop -= distance;
      scroller.dispatchEvent(new Event('scroll'));
    });
  const reportResize = () =>
    act(() => {
      for (const { notify } of ManualResizeObserver.all) notify([]);
    });
  const resize = (newSize: typeof size) => {
    size = newSize;
    reportResize();
  };
  /** Hides the list, as while another screen is open in its place. */
  const hideFor = (time: number, meanwhile = () => {}) => {
    const setHidden = (hidden: boolean) => {
      isHidden = hidden;
      reportResize();
    };
    const scrollTop = vi.spyOn(scroller, 'scrollTop', 'get').mockReturnValue(0);
    setHidden(true);
    meanwhile();
    wait(time);
    scrollTop.mockRestore();
    setHidden(false);
    wait(100);
  };
  const report = () => onReport.mock.lastCall![0];
  return { list, scroller, setRowHeight, render, wait, scrollUp, resize, hideFor, report };
}

test('jumping to a message while the list is still scrolling does not count as scrolling there', () => {
  const { list, setRowHeight, scrollUp, wait, report } = openList();
  setRowHeight(90);
  scrollUp(100);
  wait(20);
  expect(report()).toMatchObject({ isUserScroll: true, isSettling: true });
  list.current!.scrollToEntry({ key: '10', top: 0 });
  wait(20);
  expect(report().isUserScroll).toBe(false);
});

test('keyboard scrolling reports the messages in view, even if the browser reports the offset a frame late', () => {
  const { scroller, wait, report } = openList();
  act(() => {
    scroller.dispatchEvent(new Event('keydown', { bubbles: true }));
    scroller.scrollTop -= 10;
    scroller.dispatchEvent(new Event('scroll'));
    scroller.scrollTop -= 2000;
  });
  wait(40);
  expect(report().visible).toHaveLength(11);
});

test('a list counts as scrolled by the user even if the device is too busy to render for a long time', () => {
  const { scroller, scrollUp, wait, report } = openList();
  wait(1000);
  const { toStart } = report();
  const runFrame = pauseFrames();
  scrollUp(100);
  wait(300);
  act(() => {
    scroller.scrollTop -= 2000;
    scroller.dispatchEvent(new Event('scroll'));
    runFrame();
  });
  expect(report()).toMatchObject({ isUserScroll: true, toStart: toStart - 100 - 2000 });
});

test('a list at rest no longer counts as scrolled by the user', () => {
  const { scrollUp, wait, report } = openList();
  scrollUp(100);
  wait(1000);
  expect(report().isUserScroll).toBe(false);
});

test('a list that stops scrolling while its rows still grow no longer counts as scrolled by the user', () => {
  const { setRowHeight, scrollUp, wait, report } = openList();
  setRowHeight(90);
  scrollUp(100);
  wait(1000);
  setRowHeight(50);
  wait(100);
  expect(report()).toMatchObject({ isUserScroll: false, isSettling: false });
});

test('a new message is on screen only after the next frame', () => {
  const { render, wait, report } = openList();
  wait(1000);
  render(101);
  const isSettling = [1, 2].map(() => {
    act(() => void vi.advanceTimersToNextFrame());
    return report().isSettling;
  });
  expect(isSettling).toEqual([true, false]);
});

test('the list follows new messages while another tab is open that was opened from one of its links', () => {
  const { scroller, render, wait } = openList();
  wait(1000);
  const { scrollTop } = scroller;
  pauseFrames();
  act(() => void scroller.dispatchEvent(new Event('pointerdown', { bubbles: true })));
  wait(160);
  act(() => setAppStateForTest('background'));
  wait(1000);
  render(110);
  setAppStateForTest('active');
  expect(scroller.scrollTop).toBe(scrollTop + 500);
});

test('a list that is left while still scrolling has the same position on return', () => {
  const { scrollUp, hideFor, wait, report } = openList();
  scrollUp(2000);
  wait(20);
  const { visible } = report();
  hideFor(1000);
  expect(report().visible).toEqual(visible);
});

test('leaving and returning keeps the position even if older messages have loaded meanwhile', () => {
  const { scrollUp, hideFor, render, wait, report } = openList();
  scrollUp(2000);
  wait(1000);
  const { visible } = report();
  hideFor(1000, () => render(140, false, -40));
  expect(report().visible).toEqual(visible);
});

test('the target of a jump that loads while the list is hidden is in view on return', () => {
  const { list, scrollUp, hideFor, wait, report } = openList();
  scrollUp(2000);
  wait(5000);
  hideFor(1000, () => list.current!.scrollToEntry({ key: '80', top: 0 }));
  expect(report().visible[0]?.entry.key).toBe('80');
});

test('scrolling up during a jump to the newest message keeps that position when another one arrives', () => {
  const { list, scrollUp, render, wait, report } = openList();
  scrollUp(300);
  wait(1000);
  list.current!.scrollToEnd({ animated: true });
  wait(20);
  scrollUp(100);
  wait(1000);
  const { visible } = report();
  render(101);
  wait(1000);
  expect(report().visible).toEqual(visible);
});

test('a touch stops a new message in place, even right after its arrival', () => {
  const { list, scroller, render, wait } = openList();
  list.current!.scrollToEnd({ animated: true });
  wait(1000);
  const { scrollTop } = scroller;
  render(101);
  vi.mocked(stopSliding).mockReturnValueOnce(50);
  act(() => void scroller.dispatchEvent(new Event('pointerdown', { bubbles: true })));
  expect(scroller.scrollTop).toBe(scrollTop);
});

test('new messages appear below the one that a notification has opened, as long as there is room', () => {
  const { list, render, wait, report } = openList();
  list.current!.scrollToEntry({ key: '99', centred: true });
  wait(1000);
  const keysInView = () => report().visible.map(({ entry }) => entry.key);
  render(101);
  wait(1000);
  expect([keysInView().at(-1), report().toEnd]).toEqual(['100', 0]);
  render(120);
  wait(1000);
  expect(keysInView()).toContain('99');
});

test('a list at the end of the loaded history keeps its position when the rest of the chat loads', () => {
  const { render, wait, report } = openList();
  render(100, true);
  wait(1000);
  for (const count of [140, 141]) {
    render(count);
    wait(1000);
    expect(report().visible.map(({ entry }) => entry.key)).toContain('99');
  }
});

test('a list at the end of the loaded history moves on to the newest message if the rest is too short for a jump button', () => {
  const { render, wait, report } = openList();
  render(100, true);
  wait(1000);
  render(102);
  wait(100); // ends with a render, after which the list follows its end
  wait(1000);
  expect([report().visible.at(-1)?.entry.key, report().toEnd]).toEqual(['101', 0]);
});

test.each([
  ['an emoji panel opened right after the chat does not hide the newest message', 0, 300, true],
  ['a chat with a long draft opens at its first new message', 300, 0, false],
])('%s', (_, composerHeight, panelHeight, isAtEnd) => {
  const { render, wait, report } = openList({ key: '95', top: 44 });
  render(100, false, 0, composerHeight, panelHeight);
  wait(100);
  expect(report().toEnd === 0).toBe(isAtEnd);
});

test.each([
  ['shows the newest message above a keyboard that opens', 400, true],
  ['keeps its first new message in view when the phone is rotated', 600, false],
])('a chat that was just opened %s', (_, width, isAtEnd) => {
  const { resize, wait, report } = openList({ key: '90', top: 0 });
  resize({ width, height: 250 });
  wait(100);
  expect(report().toEnd === 0).toBe(isAtEnd);
});
