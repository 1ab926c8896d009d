import { test as base } from '@playwright/test';

/** A test of ours. The windows that it opened close after it: left open, they slow down every test to come. */
export const test = base.extend<{ closedAfterwards: undefined }>({
  closedAfterwards: [
    async ({ browser }, use) => {
      await use(undefined);
      await Promise.all(browser.contexts().map((context) => context.close()));
    },
    { auto: true },
  ],
});
