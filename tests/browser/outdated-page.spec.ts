import { setTimeout as sleep } from 'node:timers/promises';
import { expect, type Page } from '@playwright/test';
import { BROWSER, BROWSER_ARGS } from './environment.ts';
import { chatRow, composer, createFriends, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

// Chromium does not know the address of an intercepted page, and would block its requests to the local
// server.
const args = [...BROWSER_ARGS, '--disable-features=LocalNetworkAccessChecks'];
test.use({ launchOptions: { ...BROWSER, args } });

/** Matches hashed names of scripts, except those of workers, which are not requested through the page. */
const SCRIPT = /(?<!worker)-(?:\d+v)?([0-9a-f]{32}\.js)/g;

/** Returns a function that simulates a release: afterwards, the server only has scripts with new names. */
async function mockReleases(page: Page) {
  let version = 0;
  await page.context().route('**', async (route) => {
    const { pathname } = new URL(route.request().url());
    const isScript = pathname.startsWith('/_expo/static/js/');
    const isDocument = route.request().resourceType() === 'document';
    if (version === 0 || !(isScript || isDocument)) return route.fallback();
    const versionSuffix = `-${version}v`;
    const hasCurrentName = pathname.includes(versionSuffix) || pathname.includes('worker-');
    if (isScript && !hasCurrentName) return route.fulfill({ status: 404 });
    const response = await route.fetch({ url: route.request().url().replace(SCRIPT, '-$1') });
    // Removes the content security policy, which only allows the original inline scripts.
    const text = (await response.text()).replace(/<meta http-equiv.*?>/, '');
    await route.fulfill({ headers: response.headers(), body: text.replace(SCRIPT, `${versionSuffix}$1`) });
  });
  return () => {
    version += 1;
  };
}

/** Opens a screen that contains this text. Clicks again if the page was reloading at the first click. */
const openScreen = (page: Page, role: 'tab' | 'button', name: string, text: string) =>
  expect(async () => {
    await page.getByRole(role, { name }).click();
    await expect(page.getByText(text)).toBeVisible({ timeout: 8000 });
  }).toPass();

test('every screen opens in a page that stays open across new releases', async ({ browser, baseURL }) => {
  const { igor } = await createFriends(baseURL);
  for (const windowOptions of [WIDE, {}]) {
    const page = await openWindow(browser, windowOptions);
    const release = await mockReleases(page);
    await signIn(page, igor.email, igor.password);
    release();
    await openScreen(page, 'tab', 'Звонки', 'Здесь появятся ваши звонки');
    release();
    await openScreen(page, 'tab', 'Профиль', 'Конфиденциальность');
  }
});

test('QR sign-in opens in a page that stays open across a new release', async ({ browser }) => {
  const page = await openWindow(browser, WIDE);
  const release = await mockReleases(page);
  await page.goto('/login');
  await expect(page.getByPlaceholder('Пароль')).toBeVisible();
  release();
  await openScreen(page, 'button', 'Войти по QR-коду', 'Войдите по QR-коду');
});

test('an outdated page never interrupts typing, even if something it cannot render arrives during a pause', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const [friend, page] = await Promise.all([openWindow(browser, WIDE), openWindow(browser, WIDE)]);
  const release = await mockReleases(page);
  const pageLoaded = page.waitForResponse(/live-call-layer/); // the last request of every page
  await Promise.all([signIn(friend, igor.email, igor.password), signIn(page, marina.email, marina.password)]);
  await chatRow(friend, marina.displayName).click();
  await chatRow(page, igor.displayName).click();
  await expect(composer(page)).toBeVisible();
  await pageLoaded;
  release();
  const notFoundReceived = page.waitForResponse((response) => response.status() === 404);
  await composer(page).pressSequentially('Сегодня');
  await Promise.all([send(friend, '👍'), notFoundReceived]);
  await send(friend, 'https://example.com');
  await sleep(5000);
  await page.keyboard.type(' был длинный день');
  await expect(composer(page)).toHaveText('Сегодня был длинный день');
});

test('an outdated page offers a reload each time the user opens a screen it cannot load, and not in between', async ({
  browser,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  const page = await openWindow(browser, WIDE);
  const release = await mockReleases(page);
  // The last script that loads automatically on startup.
  const appStarted = page.waitForResponse(/call-engine/);
  await signIn(page, igor.email, igor.password);
  await appStarted;
  // The page has already reloaded for this version, without effect.
  await page.evaluate(() => {
    const scriptUrl = document.body.querySelector<HTMLScriptElement>('script[src]')!.src;
    sessionStorage.setItem(`brantlow:old-page:${scriptUrl}`, '1');
  });
  release();
  const laterButton = page.getByRole('button', { name: 'Позже' });
  for (const _ of ['first', 'again']) {
    await page.getByRole('tab', { name: 'Звонки' }).click();
    await sleep(1000); // no user reacts sooner
    await laterButton.click();
    await page.getByRole('tab', { name: 'Чаты' }).click();
    await sleep(7000); // the screen is still being requested
    await expect(laterButton).toHaveCount(0);
  }
});

test('all icons are displayed even if the first request for their font fails', async ({
  browser,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  const page = await openWindow(browser, WIDE);
  const failedFonts = new Set<string>();
  await page.route('**/*.ttf', (route) => {
    const url = route.request().url();
    if (failedFonts.has(url)) return route.fallback();
    failedFonts.add(url);
    return route.abort();
  });
  await signIn(page, igor.email, igor.password);
  const countUnloadedFonts = () =>
    page.evaluate(() => [...document.fonts].filter(({ status }) => status !== 'loaded').length);
  await expect.poll(countUnloadedFonts).toBe(0);
  expect(failedFonts.size).toBeGreaterThan(0);
});

test('a page reloads if a script that it needs to start fails to load', async ({ page }) => {
  await page.route('**/web/index-*.js', (route) => route.abort(), { times: 1 });
  await page.goto('/login');
  await expect(page.getByPlaceholder('Пароль')).toBeVisible();
});
