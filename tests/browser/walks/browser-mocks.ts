import type { Page } from '@playwright/test';

/** What a browser shows outside the page, and whether the page is in the foreground. */
export interface BrowserState {
  badge: number;
  notifications: { text: string; click(): void }[];
  isForeground: boolean;
  /** How far its clock is ahead. */
  clockOffsetMs: number;
}

export const BROWSER_STATE = 'mockBrowserState';

/**
 * Runs in the page before the app. Headless browsers have neither a badge nor notifications, and all their
 * pages are in the foreground.
 */
export function mockBrowser(name: string) {
  const state: BrowserState = { badge: 0, notifications: [], isForeground: true, clockOffsetMs: 0 };
  Object.assign(window, { [name]: state });
  const { now } = Date;
  Date.now = () => now() + state.clockOffsetMs;

  const setAppBadge = async (count: number) => {
    state.badge = count;
  };
  Object.assign(navigator, { setAppBadge, clearAppBadge: () => setAppBadge(0) });

  class Notification {
    static permission = 'granted';
    onclick?: () => void;
    onclose?: () => void;
    #entry: BrowserState['notifications'][number];
    constructor(_title: string, { body }: NotificationOptions) {
      this.#entry = { text: body ?? '', click: () => this.onclick?.() };
      state.notifications.push(this.#entry);
    }
    close() {
      state.notifications = state.notifications.filter((other) => other !== this.#entry);
      this.onclose?.();
    }
  }
  Object.assign(window, { Notification });

  document.hasFocus = () => state.isForeground;
  Object.defineProperty(document, 'visibilityState', {
    get: () => (state.isForeground ? 'visible' : 'hidden'),
  });
}

/**
 * Sends the window to the background, or brings it back. With `notificationText`, this happens by clicking
 * the newest notification that contains it. Returns whether there was one.
 */
export const setForeground = (page: Page, isForeground: boolean, notificationText?: string) =>
  page.evaluate(
    ([name, isInFront, clickedText]) => {
      const state = (window as unknown as Record<string, BrowserState>)[name]!;
      const notification = state.notifications.findLast(
        ({ text }) => clickedText && text.includes(clickedText),
      );
      state.isForeground = isInFront;
      document.dispatchEvent(new Event('visibilitychange'));
      dispatchEvent(new Event(isInFront ? 'focus' : 'blur'));
      notification?.click();
      return notification !== undefined;
    },
    [BROWSER_STATE, isForeground, notificationText] as const,
  );

/** Brings the page back as if it had been in the background for this long. */
export async function returnAfter(page: Page, minutes: number) {
  const setClock = (aheadMs: number) =>
    page.evaluate(
      ([name, ms]) => {
        (window as unknown as Record<string, BrowserState>)[name]!.clockOffsetMs = ms;
      },
      [BROWSER_STATE, aheadMs] as const,
    );
  await setClock(minutes * 60_000);
  await setForeground(page, true);
  await setClock(0);
}

export const readBrowserState = (page: Page) =>
  page.evaluate((name) => {
    const { badge, notifications } = (window as unknown as Record<string, BrowserState>)[name]!;
    return { badge, notifications: notifications.map(({ text }) => text) };
  }, BROWSER_STATE);
