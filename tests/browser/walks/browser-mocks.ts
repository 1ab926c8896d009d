import type { Page } from '@playwright/test';

/** What a browser shows outside the page, and whether the page is in the foreground. */
export interface BrowserState {
  badge: number;
  notifications: { data: string; click(): void }[];
  isForeground: boolean;
  /** Milliseconds by which its clock is ahead. */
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
    #shown: BrowserState['notifications'][number];
    constructor(_title: string, { body }: NotificationOptions) {
      this.#shown = { data: body ?? '', click: () => this.onclick?.() };
      state.notifications.push(this.#shown);
    }
    close() {
      state.notifications = state.notifications.filter((shown) => shown !== this.#shown);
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
 * Sends the window to the background or brings it back, if possible by clicking the notification with this
 * text.
 */
export const setForeground = (page: Page, isForeground: boolean, notification?: string) =>
  page.evaluate(
    ({ name, isNow, pressed }) => {
      const state = (window as unknown as Record<string, BrowserState>)[name]!;
      const shown = state.notifications.findLast(({ data }) => pressed && data.includes(pressed));
      state.isForeground = isNow;
      document.dispatchEvent(new Event('visibilitychange'));
      dispatchEvent(new Event(isNow ? 'focus' : 'blur'));
      shown?.click();
      return shown !== undefined;
    },
    { name: BROWSER_STATE, isNow: isForeground, pressed: notification },
  );

/** Brings the page back as if it had been away for this long. */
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
    return { badge, notifications: notifications.map(({ data }) => data) };
  }, BROWSER_STATE);
