import type { Page } from '@playwright/test';

/** What a browser shows outside the page, and whether the page is in the foreground. */
export interface Surroundings {
  badge: number;
  notifications: { data: string; press(): void }[];
  isInFront: boolean;
  /** Milliseconds by which its clock is ahead. */
  aheadMs: number;
}

export const SURROUNDINGS = 'walkSurroundings';

/**
 * Runs in the page before the app. Headless browsers have neither a badge nor notifications, and all their
 * pages are in the foreground.
 */
export function standIn(name: string) {
  const around: Surroundings = { badge: 0, notifications: [], isInFront: true, aheadMs: 0 };
  Object.assign(window, { [name]: around });
  const { now } = Date;
  Date.now = () => now() + around.aheadMs;

  const setAppBadge = async (count: number) => {
    around.badge = count;
  };
  Object.assign(navigator, { setAppBadge, clearAppBadge: () => setAppBadge(0) });

  class Notification {
    static permission = 'granted';
    onclick?: () => void;
    onclose?: () => void;
    #shown: Surroundings['notifications'][number];
    constructor(_title: string, { body }: NotificationOptions) {
      this.#shown = { data: body ?? '', press: () => this.onclick?.() };
      around.notifications.push(this.#shown);
    }
    close() {
      around.notifications = around.notifications.filter((shown) => shown !== this.#shown);
      this.onclose?.();
    }
  }
  Object.assign(window, { Notification });

  document.hasFocus = () => around.isInFront;
  Object.defineProperty(document, 'visibilityState', {
    get: () => (around.isInFront ? 'visible' : 'hidden'),
  });
}

/**
 * Sends the window to the background or brings it back, if possible by clicking the notification with this
 * text.
 */
export const setForeground = (page: Page, isInFront: boolean, notification?: string) =>
  page.evaluate(
    ({ name, isNow, pressed }) => {
      const around = (window as unknown as Record<string, Surroundings>)[name]!;
      const shown = around.notifications.findLast(({ data }) => pressed && data.includes(pressed));
      around.isInFront = isNow;
      document.dispatchEvent(new Event('visibilitychange'));
      dispatchEvent(new Event(isNow ? 'focus' : 'blur'));
      shown?.press();
      return shown !== undefined;
    },
    { name: SURROUNDINGS, isNow: isInFront, pressed: notification },
  );

/** Brings the page back as if it had been away for this long. */
export async function comeBackAfter(page: Page, minutes: number) {
  const setClock = (aheadMs: number) =>
    page.evaluate(
      ([name, ms]) => {
        (window as unknown as Record<string, Surroundings>)[name]!.aheadMs = ms;
      },
      [SURROUNDINGS, aheadMs] as const,
    );
  await setClock(minutes * 60_000);
  await setForeground(page, true);
  await setClock(0);
}

export const surroundingsOf = (page: Page) =>
  page.evaluate((name) => {
    const { badge, notifications } = (window as unknown as Record<string, Surroundings>)[name]!;
    return { badge, notifications: notifications.map(({ data }) => data) };
  }, SURROUNDINGS);
