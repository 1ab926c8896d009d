import type { Page } from '@playwright/test';
import { SURROUNDINGS, standIn } from './browser-mocks.ts';

/** What a page reports about its messages, which are identified by number. */
export type VisibilityReport =
  /** The message was in view, if only briefly and in part. */
  | { kind: 'glimpsed'; number: number }
  /**
   * The message was fully in view for so long that the reader cannot have missed it. `way`: what they had in
   * view since it last moved without them.
   */
  | { kind: 'seen'; number: number; way: number[]; tabs: string }
  /** The reader scrolled so fast between these messages that others between them were never rendered. */
  | { kind: 'passed'; numbers: number[]; tabs: string };

/** The part of a message's text that identifies it. */
export const numbered = (number: number) => `№${number}.`;

/** The interface in the page, for the code that runs the walk. */
export interface VisibilityTracker {
  /** The reader is on the way to one of these, and looks at nothing until then. */
  awaits: number[] | null;
  /** From top to bottom. */
  inView: number[];
  /** The one right below the divider «Непрочитанные сообщения», or null if that is not in view. */
  belowRule: number | null;
  /** Starts again: what was in view until now may only have been displayed on the way to something else. */
  begin(): void;
}

const SEEN_MS = 1500;
const TELL = 'tellSight';
export const VISIBILITY_TRACKER = 'walkEyes';

/**
 * Runs in the page and looks after every second frame, like a person would: what is rendered where, and what
 * covers it. It does not rely on the app.
 */
function look({ seenMs, tellName, name }: { seenMs: number; tellName: string; name: string }) {
  /**
   * For this long after the last key press, wheel event or touch, any movement is still caused by the reader.
   */
  const HAND_MS = 1500;
  /** A key may lead to messages that have yet to be loaded. */
  const KEY_MS = 5000;
  const GLIDE_MS = 800;
  const KEYS = ['End', 'Home', 'PageUp', 'PageDown', 'ArrowUp', 'ArrowDown', ' '];

  const tell = (sight: VisibilityReport) =>
    (window as unknown as Record<string, (text: string) => void>)[tellName]!(JSON.stringify(sight));
  let handUntil = 0;
  const moveByHand = (ms = HAND_MS) => {
    handUntil = performance.now() + ms;
  };
  const capture = { capture: true, passive: true };
  addEventListener('wheel', () => moveByHand(), capture);
  addEventListener('touchmove', () => moveByHand(), capture);
  addEventListener('keydown', ({ key }) => KEYS.includes(key) && moveByHand(KEY_MS), capture);
  addEventListener(
    'click',
    () => {
      handUntil = 0;
    },
    capture,
  );

  const glimpsed = new Set<number>();
  const seen = new Set<number>();
  /** Since when each message has been in view without interruption. */
  let wholeSince = new Map<number, number>();
  let last: { log: Element; rows: number[] } | null = null;
  let way = new Set<number>();
  const eyes: VisibilityTracker = {
    awaits: JSON.parse(sessionStorage.getItem(name) ?? 'null'),
    inView: [],
    belowRule: null,
    begin: () => {
      wholeSince.clear();
      seen.clear();
      way.clear();
    },
  };
  sessionStorage.removeItem(name);
  Object.assign(window, { [name]: eyes });

  /** The titles of the open tabs, one of which may be a topic of the chat. */
  const openTabs = () =>
    [...document.querySelectorAll('[role=tab][aria-selected=true]')]
      .filter((tab) => tab.checkVisibility({ visibilityProperty: true })) // another chat may be below
      .map((tab) => tab.textContent)
      .join();
  const numberOf = (row: Element) => {
    const text = row.textContent.split('Начало обсуждения').at(-1)!; // the post is above the first comment
    return Number([...text.matchAll(/№(\d+)\./g)].at(-1)?.[1] ?? 0);
  };
  const isUncovered = (place: Element, x: number, y: number) => {
    const hit = document.elementFromPoint(x, y);
    return hit !== null && place.contains(hit);
  };

  /** Returns the messages that the reader has in view, from top to bottom. */
  function lookAt(log: Element) {
    const area = log.getBoundingClientRect();
    const x = area.left + area.width * 0.4;
    const isOpen = [0.15, 0.3, 0.45, 0.6, 0.75].some((part) =>
      isUncovered(log, x, area.top + area.height * part),
    );
    if (!isOpen) return [];
    return [...log.querySelectorAll('[data-entry]')]
      .map((row) => ({ row, number: numberOf(row), box: row.getBoundingClientRect() }))
      .filter(({ number, box }) => number > 0 && box.bottom > area.top && box.top < area.bottom)
      .sort((one, other) => one.box.top - other.box.top)
      .map(({ row, number, box }) => ({
        number,
        isBelowRule: row.textContent.includes('Непрочитанные сообщения'),
        isWhole:
          box.top >= area.top &&
          box.bottom <= area.bottom &&
          isUncovered(row, x, box.top + 3) &&
          isUncovered(row, x, box.bottom - 3),
      }));
  }

  function glimpse(number: number) {
    if (!glimpsed.has(number)) tell({ kind: 'glimpsed', number });
    glimpsed.add(number);
  }

  function lookAround(event?: Event) {
    const isInFront = document.visibilityState === 'visible' && document.hasFocus();
    const logs = isInFront ? [...document.querySelectorAll('[role=log]')] : [];
    const views = logs.map((log) => ({ log, rows: lookAt(log) })).filter(({ rows }) => rows.length > 0);
    const rows = views.flatMap((view) => view.rows);
    eyes.inView = rows.map(({ number }) => number);
    eyes.belowRule = rows.find(({ isBelowRule }) => isBelowRule)?.number ?? null;
    if (eyes.awaits && !eyes.awaits.some((number) => eyes.inView.includes(number))) {
      if (event?.type === 'pointerdown') eyes.inView.forEach(glimpse); // the reader was here until now
      wholeSince.clear();
      last = null;
      return;
    }
    eyes.awaits = null;

    const now = performance.now();
    followHand(views[0], now);
    const whole = new Map<number, number>();
    for (const { number, isWhole } of rows) {
      glimpse(number);
      if (!isWhole) continue;
      const since = wholeSince.get(number) ?? now;
      whole.set(number, since);
      if (now - since < seenMs || seen.has(number)) continue;
      seen.add(number);
      tell({ kind: 'seen', number, way: [...way], tabs: openTabs() });
    }
    wholeSince = whole;
  }

  function followHand(view: { log: Element; rows: ReturnType<typeof lookAt> } | undefined, now: number) {
    if (!view) {
      if (document.hasFocus()) return; // its rows have not been rendered yet
      last = null;
      return;
    }
    const before = last?.log === view.log ? last.rows : [];
    const rows = view.rows.map(({ number }) => number);
    last = { log: view.log, rows };
    const hasMoved = before.join() !== rows.join();
    const isByHand = before.length > 0 && now <= handUntil;
    if (hasMoved && isByHand) handUntil = Math.max(handUntil, now + GLIDE_MS);
    else if (before[0] !== rows[0]) way = new Set();
    for (const { number, isWhole } of view.rows) if (isWhole) way.add(number);
    if (!hasMoved || !isByHand || rows.some((number) => before.includes(number))) return;
    tell({ kind: 'passed', numbers: [...before, ...rows], tabs: openTabs() });
  }

  // These events may replace the current view before another frame is painted.
  for (const event of ['pointerdown', 'click', 'keydown', 'popstate', 'pagehide']) {
    addEventListener(event, lookAround, capture);
  }
  const { port1, port2 } = new MessageChannel();
  port1.onmessage = lookAround;
  const lookAtPassing = () => {
    if (performance.now() <= handUntil) lookAround(); // the list may still correct itself before it is painted
    port2.postMessage(null);
  };
  addEventListener('scroll', lookAtPassing, capture);
  let frames = 0;
  const next = () => {
    if (++frames % 2 === 0) port2.postMessage(null); // after the frame is painted
    requestAnimationFrame(next);
  };
  next();
}

/** Reports what is in view in every page that this window loads from now on. */
export async function trackVisibility(page: Page, hear: (sight: VisibilityReport) => void) {
  const session = await page.context().newCDPSession(page); // unlike init scripts, this ends with the test
  session.on('Runtime.bindingCalled', ({ name, payload }) => {
    if (name === TELL) hear(JSON.parse(payload) as VisibilityReport);
  });
  await session.send('Runtime.enable');
  await session.send('Runtime.addBinding', { name: TELL });
  await session.send('Page.enable');
  const options = JSON.stringify({ seenMs: SEEN_MS, tellName: TELL, name: VISIBILITY_TRACKER });
  const source = `(${standIn})('${SURROUNDINGS}');(${look})(${options});`;
  await session.send('Page.addScriptToEvaluateOnNewDocument', { source });
}
