import type { Browser, BrowserContextOptions, CDPSession, Dialog, Page } from '@playwright/test';

/** The options that the running test sets for all its windows. */
let usual: BrowserContextOptions = {};
export const setDefaultOptions = (options: BrowserContextOptions & { actionTimeout: number | undefined }) => {
  usual = options;
};

/** Windows left by earlier tests, by the options they were opened with. */
const emptied = new Map<string, Page[]>();
/** Windows used by the running test. */
const taken = new Map<Page, string>();
/** CDP sessions of the running test. Detaching them reverts what they have set in the browser. */
const sessions: CDPSession[] = [];

/** Calls that cannot be undone. A window on which they were used is not reused. */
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
 * Opens a window for one test. It may be left from an earlier test: the app's scripts are still compiled
 * there, which halves the cost of a sign-in.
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
  await page.goto('/manifest.webmanifest'); // makes its workers release their files
  page.off('dialog', leave);
  await page.evaluate(() => sessionStorage.clear());
  const { origin } = new URL(page.url());
  await session.send('Storage.clearDataForOrigin', { origin, storageTypes: 'all' });
  await session.send('Page.resetNavigationHistory');
}

/** Runs after each test: windows left open would slow down all later ones. */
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
