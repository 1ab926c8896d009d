import type { Browser, BrowserContextOptions, CDPSession, Dialog, Page } from '@playwright/test';

/** The options that the running test sets for all of its windows. */
let defaultOptions: BrowserContextOptions = {};
export const setDefaultOptions = (options: BrowserContextOptions & { actionTimeout: number | undefined }) => {
  defaultOptions = options;
};

/** Windows left by earlier tests, by the options they were opened with. */
const idleWindows = new Map<string, Page[]>();
/** Reusable windows of the running test, with the options they were opened with. */
const reusableWindows = new Map<Page, string>();
/** CDP sessions of the running test. Detaching them reverts what they have set in the browser. */
const sessions: CDPSession[] = [];

/** Calls that cannot be undone. A window on which they were used is not reused. */
const IRREVERSIBLE = ['addInitScript', 'exposeFunction', 'routeWebSocket', 'setGeolocation'];

function trackIrreversibleCalls(page: Page) {
  const context = page.context();
  const { newCDPSession } = context;
  context.newCDPSession = async (target) => {
    const session = await newCDPSession.call(context, target);
    sessions.push(session);
    return session;
  };
  for (const owner of [page, context] as unknown as Record<string, unknown>[]) {
    for (const name of IRREVERSIBLE) {
      const method = owner[name];
      if (typeof method !== 'function') continue;
      owner[name] = (...args: unknown[]) => {
        reusableWindows.delete(page);
        return method.apply(owner, args);
      };
    }
  }
}

/**
 * Opens a window for one test. Reuses those of earlier tests: the app's scripts are still compiled there,
 * which halves the cost of a sign-in.
 */
export async function openWindow(browser: Browser, options: BrowserContextOptions = {}): Promise<Page> {
  const { viewport, ...contextOptions } = { ...defaultOptions, ...options };
  const optionsKey = JSON.stringify(contextOptions);
  const reused = idleWindows.get(optionsKey)?.pop();
  const page = reused ?? (await (await browser.newContext(options)).newPage());
  if (reused) await page.setViewportSize(viewport!);
  else trackIrreversibleCalls(page);
  reusableWindows.set(page, optionsKey);
  return page;
}

async function resetWindow(page: Page) {
  const context = page.context();
  const session = await context.newCDPSession(page);
  for (const event of ['dialog', 'request', 'pageerror']) page.removeAllListeners(event);
  const acceptDialog = (dialog: Dialog) => dialog.accept();
  page.on('dialog', acceptDialog);
  const otherPages = context.pages().filter((otherPage) => otherPage !== page);
  await Promise.all([
    ...otherPages.map((otherPage) => otherPage.close()),
    page.unrouteAll({ behavior: 'ignoreErrors' }),
    context.unrouteAll({ behavior: 'ignoreErrors' }),
    context.setOffline(false),
    context.clearPermissions(),
    page.emulateMedia({ colorScheme: null }),
  ]);
  await page.goto('/manifest.webmanifest'); // makes its workers release their files
  page.off('dialog', acceptDialog);
  await page.evaluate(() => sessionStorage.clear());
  const { origin } = new URL(page.url());
  await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  await session.send('Page.resetNavigationHistory');
}

/** Resets or closes the windows of a test: those left open would slow down all later tests. */
export async function closeWindows(browser: Browser, hasPassed: boolean) {
  const windowsToReset = hasPassed ? [...reusableWindows].filter(([page]) => !page.isClosed()) : [];
  const reusableContexts = new Set(
    [...idleWindows.values(), windowsToReset.map(([page]) => page)].flat().map((page) => page.context()),
  );
  reusableWindows.clear();
  const otherContexts = browser.contexts().filter((context) => !reusableContexts.has(context));
  await Promise.all([
    ...otherContexts.map((context) => context.close()),
    ...windowsToReset.map(async ([page, optionsKey]) => {
      try {
        await resetWindow(page);
        idleWindows.set(optionsKey, [...(idleWindows.get(optionsKey) ?? []), page]);
      } catch {
        await page.context().close(); // it has crashed
      }
    }),
  ]);
  await Promise.allSettled(sessions.splice(0).map((session) => session.detach()));
}
