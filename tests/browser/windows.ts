import type { Browser, BrowserContextOptions, CDPSession, Dialog, Page } from '@playwright/test';

/** Of the test that runs, for all its windows. */
let usual: BrowserContextOptions = {};
export const setUsual = (options: BrowserContextOptions & { actionTimeout: number | undefined }) => {
  usual = options;
};

/** Left by earlier tests, by the options that they were opened with. */
const emptied = new Map<string, Page[]>();
/** Taken by the test that runs. */
const taken = new Map<Page, string>();
/** What they asked of the browser's engine ends with these. */
const sessions: CDPSession[] = [];

/** What a window cannot forget. Whoever does it keeps the window to himself. */
const LASTING = ['addInitScript', 'exposeFunction', 'routeWebSocket', 'setGeolocation'];

function watchLasting(page: Page) {
  const context = page.context();
  const { newCDPSession } = context;
  context.newCDPSession = async (target) => {
    const session = await newCDPSession.call(context, target);
    sessions.push(session);
    return session;
  };
  for (const owner of [page, context] as unknown as Record<string, unknown>[]) {
    for (const name of LASTING) {
      const method = owner[name];
      if (typeof method !== 'function') continue;
      owner[name] = (...args: unknown[]) => {
        taken.delete(page);
        return method.apply(owner, args);
      };
    }
  }
}

/**
 * A window for one test. It may be one that an earlier test has left: the app's scripts are still compiled in it, which
 * is half the price of a sign-in.
 */
export async function openWindow(browser: Browser, options: BrowserContextOptions = {}): Promise<Page> {
  const { viewport, ...others } = { ...usual, ...options };
  const kind = JSON.stringify(others);
  const known = emptied.get(kind)?.pop();
  const page = known ?? (await (await browser.newContext(options)).newPage());
  if (known) await page.setViewportSize(viewport!);
  else watchLasting(page);
  taken.set(page, kind);
  return page;
}

async function empty(page: Page) {
  const context = page.context();
  const session = await context.newCDPSession(page);
  for (const event of ['dialog', 'request', 'pageerror']) page.removeAllListeners(event);
  const leave = (question: Dialog) => question.accept();
  page.on('dialog', leave);
  await Promise.all([
    ...context.pages().map((other) => other === page || other.close()),
    page.unrouteAll({ behavior: 'ignoreErrors' }),
    context.unrouteAll({ behavior: 'ignoreErrors' }),
    context.setOffline(false),
    context.clearPermissions(),
    page.emulateMedia({ colorScheme: null }),
  ]);
  await page.goto('/manifest.webmanifest'); // its workers let go of their files
  page.off('dialog', leave);
  await page.evaluate(() => sessionStorage.clear());
  const { origin } = new URL(page.url());
  await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  await session.send('Page.resetNavigationHistory');
}

/** After each test. Other windows slow down all tests to come. */
export async function closeWindows(browser: Browser, hasPassed: boolean) {
  const left = hasPassed ? [...taken].filter(([page]) => !page.isClosed()) : [];
  const kept = new Set(
    [...emptied.values(), left.map(([page]) => page)].flat().map((page) => page.context()),
  );
  taken.clear();
  await Promise.all([
    ...browser.contexts().map((context) => kept.has(context) || context.close()),
    ...left.map(async ([page, kind]) => {
      try {
        await empty(page);
        emptied.set(kind, [...(emptied.get(kind) ?? []), page]);
      } catch {
        await page.context().close(); // it has crashed
      }
    }),
  ]);
  await Promise.allSettled(sessions.splice(0).map((session) => session.detach()));
}
