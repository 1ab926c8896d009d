import type { Page } from '@playwright/test';
import { BROWSER_STATE, mockBrowser } from './browser-mocks.ts';

/** What a page reports about its messages, which are identified by number. */
export type VisibilityReport =
  /** The message was in view, if only briefly and in part. */
  | { kind: 'glimpsed'; number: number }
  /**
   * The message was fully in view for so long that the reader cannot have missed it. `fullyShownNumbers` are
   * the messages that were fully in view since the list last moved without the reader scrolling.
   */
  | { kind: 'seen'; number: number; fullyShownNumbers: number[]; tabs: string }
  /** The reader scrolled so fast between these messages that others between them were never rendered. */
  | { kind: 'skipped'; numbers: number[]; tabs: string };

/** Returns the part of a message's text that identifies it. */
export const formatNumber = (number: number) => `№${number}.`;

/** The interface in the page, for the code that runs the walk. */
export interface VisibilityTracker {
  /**
   * Set just before the reader clicks something that leads to one of these. Until one is in view, nothing
   * counts as seen.
   */
  awaitedNumbers: number[] | null;
  /** From top to bottom. */
  inView: number[];
  /** The message right below the divider «Непрочитанные сообщения», or null if the divider is not in view. */
  belowDivider: number | null;
  /** Forgets what was seen: it may only have been displayed on the way to something else. */
  restart(): void;
}

const SEEN_MS = 1500;
const REPORT_BINDING = 'reportVisibility';
export const VISIBILITY_TRACKER = 'visibilityTracker';

/**
 * Runs in the page, and checks after every second frame which messages a person could see there. Relies only
 * on what is rendered, not on what the app reports.
 */
function runTracker({ seenMs, bindingName, name }: { seenMs: number; bindingName: string; name: string }) {
  /** For this long after a wheel event or touch, any movement is still caused by the reader. */
  const USER_SCROLL_MS = 1500;
  /** Longer after a key press, which may lead to messages that have yet to be loaded. */
  const KEY_SCROLL_MS = 5000;
  const MOMENTUM_MS = 800;
  const SCROLL_KEYS = ['End', 'Home', 'PageUp', 'PageDown', 'ArrowUp', 'ArrowDown', ' '];

  const sendReport = (report: VisibilityReport) =>
    (window as unknown as Record<string, (text: string) => void>)[bindingName]!(JSON.stringify(report));
  let userScrollUntil = 0;
  const extendUserScroll = (ms = USER_SCROLL_MS) => {
    userScrollUntil = Math.max(userScrollUntil, performance.now() + ms);
  };
  const capture = { capture: true, passive: true };
  addEventListener('wheel', () => extendUserScroll(), capture);
  addEventListener('touchmove', () => extendUserScroll(), capture);
  addEventListener(
    'keydown',
    ({ key }) => SCROLL_KEYS.includes(key) && extendUserScroll(KEY_SCROLL_MS),
    capture,
  );
  addEventListener(
    'click',
    () => {
      userScrollUntil = 0;
    },
    capture,
  );

  const glimpsed = new Set<number>();
  const seen = new Set<number>();
  /** Since when each message has been fully in view without interruption. */
  let fullyVisibleSince = new Map<number, number>();
  let previousView: { log: Element; numbers: number[] } | null = null;
  let fullyShownNumbers = new Set<number>();
  const tracker: VisibilityTracker = {
    awaitedNumbers: JSON.parse(sessionStorage.getItem(name) ?? 'null'), // set before a reload
    inView: [],
    belowDivider: null,
    restart: () => {
      fullyVisibleSince.clear();
      seen.clear();
      fullyShownNumbers.clear();
    },
  };
  sessionStorage.removeItem(name);
  Object.assign(window, { [name]: tracker });

  /** Returns the titles of the selected tabs, one of which may be a topic of the chat. */
  const readOpenTabs = () =>
    [...document.querySelectorAll('[role=tab][aria-selected=true]')]
      .filter((tab) => tab.checkVisibility({ visibilityProperty: true })) // another chat may be below
      .map((tab) => tab.textContent)
      .join();
  const getMessageNumber = (row: Element) => {
    const text = row.textContent.split('Начало обсуждения').at(-1)!; // the post is above the first comment
    return Number([...text.matchAll(/№(\d+)\./g)].at(-1)?.[1] ?? 0);
  };
  const isUncovered = (element: Element, x: number, y: number) => {
    const topElement = document.elementFromPoint(x, y);
    return topElement !== null && element.contains(topElement);
  };

  /** Returns the messages that the reader has in view, from top to bottom. */
  function listVisibleRows(log: Element) {
    const area = log.getBoundingClientRect();
    const x = area.left + area.width * 0.4;
    const isLogUncovered = [0.15, 0.3, 0.45, 0.6, 0.75].some((fraction) =>
      isUncovered(log, x, area.top + area.height * fraction),
    );
    if (!isLogUncovered) return [];
    return [...log.querySelectorAll('[data-entry]')]
      .map((row) => ({ row, number: getMessageNumber(row), box: row.getBoundingClientRect() }))
      .filter(({ number, box }) => number > 0 && box.bottom > area.top && box.top < area.bottom)
      .sort((a, b) => a.box.top - b.box.top)
      .map(({ row, number, box }) => ({
        number,
        isBelowDivider: row.textContent.includes('Непрочитанные сообщения'),
        isFullyVisible:
          box.top >= area.top &&
          box.bottom <= area.bottom &&
          isUncovered(row, x, box.top + 3) &&
          isUncovered(row, x, box.bottom - 3),
      }));
  }

  function reportGlimpsed(number: number) {
    if (!glimpsed.has(number)) sendReport({ kind: 'glimpsed', number });
    glimpsed.add(number);
  }

  function update(event?: Event) {
    const isInFront = document.visibilityState === 'visible' && document.hasFocus();
    const logs = isInFront ? [...document.querySelectorAll('[role=log]')] : [];
    const views = logs
      .map((log) => ({ log, rows: listVisibleRows(log) }))
      .filter(({ rows }) => rows.length > 0);
    const rows = views.flatMap((view) => view.rows);
    tracker.inView = rows.map(({ number }) => number);
    tracker.belowDivider = rows.find(({ isBelowDivider }) => isBelowDivider)?.number ?? null;
    if (tracker.awaitedNumbers && !tracker.awaitedNumbers.some((number) => tracker.inView.includes(number))) {
      // The reader was looking at these messages until this click.
      if (event?.type === 'pointerdown') tracker.inView.forEach(reportGlimpsed);
      fullyVisibleSince.clear();
      previousView = null;
      return;
    }
    tracker.awaitedNumbers = null;

    const now = performance.now();
    trackUserScroll(views[0], now);
    const fullyVisible = new Map<number, number>();
    for (const { number, isFullyVisible } of rows) {
      reportGlimpsed(number);
      if (!isFullyVisible) continue;
      const visibleSince = fullyVisibleSince.get(number) ?? now;
      fullyVisible.set(number, visibleSince);
      if (now - visibleSince < seenMs || seen.has(number)) continue;
      seen.add(number);
      sendReport({ kind: 'seen', number, fullyShownNumbers: [...fullyShownNumbers], tabs: readOpenTabs() });
    }
    fullyVisibleSince = fullyVisible;
  }

  function trackUserScroll(
    view: { log: Element; rows: ReturnType<typeof listVisibleRows> } | undefined,
    now: number,
  ) {
    if (!view) {
      if (document.hasFocus()) return; // its rows have not been rendered yet
      previousView = null;
      return;
    }
    const previousNumbers = previousView?.log === view.log ? previousView.numbers : [];
    const numbers = view.rows.map(({ number }) => number);
    previousView = { log: view.log, numbers };
    const hasMoved = previousNumbers.join() !== numbers.join();
    const isUserScroll = previousNumbers.length > 0 && now <= userScrollUntil;
    if (hasMoved && isUserScroll) userScrollUntil = Math.max(userScrollUntil, now + MOMENTUM_MS);
    // The list has moved by itself. While its first row stays, rows have only come or gone below it.
    else if (previousNumbers[0] !== numbers[0]) fullyShownNumbers = new Set();
    for (const { number, isFullyVisible } of view.rows) if (isFullyVisible) fullyShownNumbers.add(number);
    const hasSkippedRows =
      hasMoved && isUserScroll && !numbers.some((number) => previousNumbers.includes(number));
    if (hasSkippedRows)
      sendReport({ kind: 'skipped', numbers: [...previousNumbers, ...numbers], tabs: readOpenTabs() });
  }

  // These events may replace the current view before another frame is painted.
  for (const event of ['pointerdown', 'click', 'keydown', 'popstate', 'pagehide']) {
    addEventListener(event, update, capture);
  }
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = update;
  const updateWhileScrolling = () => {
    // Unless the reader is scrolling, the list may still correct its position before it is painted.
    if (performance.now() <= userScrollUntil) update();
    port2.postMessage(null);
  };
  addEventListener('scroll', updateWhileScrolling, capture);
  let frames = 0;
  const onFrame = () => {
    if (++frames % 2 === 0) port2.postMessage(null); // after the frame is painted
    requestAnimationFrame(onFrame);
  };
  onFrame();
}

/** Reports what is in view in every page that this window loads from now on. */
export async function trackVisibility(page: Page, onReport: (report: VisibilityReport) => void) {
  const session = await page.context().newCDPSession(page); // unlike init scripts, this ends with the test
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === REPORT_BINDING) onReport(JSON.parse(payload) as VisibilityReport);
  });
  await session.send('Runtime.enable');
  await session.send('Runtime.addBinding', { name: REPORT_BINDING });
  await session.send('Page.enable');
  const options = JSON.stringify({ seenMs: SEEN_MS, bindingName: REPORT_BINDING, name: VISIBILITY_TRACKER });
  const source = `(${mockBrowser})('${BROWSER_STATE}');(${runTracker})(${options});`;
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
}
