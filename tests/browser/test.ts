import { test as base } from '@playwright/test';
import { closeWindows, openWindow, setDefaultOptions } from './windows.ts';

/** The base of all browser tests. After each one, its windows are reset for the next tests, or closed. */
export const test = base.extend<{ windowCleanup: undefined }>({
  windowCleanup: [
    async ({ browser, viewport, hasTouch, serviceWorkers, actionTimeout }, use, { errors }) => {
      setDefaultOptions({ viewport, hasTouch, serviceWorkers, actionTimeout });
      await use(undefined);
      await closeWindows(browser, errors.length === 0);
    },
    { auto: true },
  ],
  context: async ({ browser }, use) => use((await openWindow(browser)).context()),
  page: async ({ context }, use) => use(context.pages()[0]!),
});
