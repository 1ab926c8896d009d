import { setTimeout as sleep } from 'node:timers/promises';
import { expect, type Page } from '@playwright/test';
import { BROWSER, BROWSER_ARGS } from './address.ts';
import { chatRow, composer, newFriends, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

// A page that comes by way of the test has no address: it could not ask the server of this machine.
const args = [...BROWSER_ARGS, '--disable-features=LocalNetworkAccessChecks'];
test.use({ launchOptions: { ...BROWSER, args } });

/** Those of workers are not asked for through the page. */
const SCRIPT = /(?<!worker)-(?:\d+v)?([0-9a-f]{32}\.js)/g;

/** With each call the server has the scripts under other names, as each release gives them. */
async function releases(page: Page) {
  let version = 0;
  await page.context().route('**', async (route) => {
    const { pathname } = new URL(route.request().url());
    const isScript = pathname.startsWith('/_expo/static/js/');
    if (version === 0 || (!isScript && route.request().resourceType() !== 'document'))
      return route.fallback();
    const mark = `-${version}v`;
    if (isScript && !pathname.includes(mark) && !pathname.includes('worker-'))
      return route.fulfill({ status: 404 });
    const answer = await route.fetch({ url: route.request().url().replace(SCRIPT, '-$1') });
    const text = (await answer.text()).replace(/<meta http-equiv.*?>/, ''); // it allows the scripts as they were
    await route.fulfill({ headers: answer.headers(), body: text.replace(SCRIPT, `${mark}$1`) });
  });
  return () => {
    version += 1;
  };
}

/** Whoever presses just as the page begins anew, for what it draws a while after its start, presses again. */
const open = (page: Page, role: 'tab' | 'button', name: string, text: string) =>
  expect(async () => {
    await page.getByRole(role, { name }).click();
    await expect(page.getByText(text)).toBeVisible({ timeout: 8000 });
  }).toPass();

test('each screen opens in a page that stays open over new versions', async ({ browser, baseURL }) => {
  const { igor } = await newFriends(baseURL);
  for (const size of [WIDE, {}]) {
    const page = await openWindow(browser, size);
    const release = await releases(page);
    await signIn(page, igor.email, igor.password);
    release();
    await open(page, 'tab', 'Звонки', 'Здесь появятся ваши звонки');
    release();
    await open(page, 'tab', 'Профиль', 'Конфиденциальность');
  }
});

test('so does the code that one signs in by', async ({ browser }) => {
  const page = await openWindow(browser, WIDE);
  const release = await releases(page);
  await page.goto('/login');
  await expect(page.getByPlaceholder('Пароль')).toBeVisible();
  release();
  await open(page, 'button', 'Войти по QR-коду', 'Войдите по QR-коду');
});

test('who writes in such a page writes on, also after a pause in which something comes that it cannot draw', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await newFriends(baseURL);
  const [friend, page] = await Promise.all([openWindow(browser, WIDE), openWindow(browser, WIDE)]);
  const release = await releases(page);
  const isComplete = page.waitForResponse(/call-hosts/); // the last that each page fetches
  await Promise.all([signIn(friend, igor.email, igor.password), signIn(page, marina.email, marina.password)]);
  await chatRow(friend, marina.displayName).click();
  await chatRow(page, igor.displayName).click();
  await expect(composer(page)).toBeVisible();
  await isComplete;
  release();
  const isMissing = page.waitForResponse((response) => response.status() === 404);
  await composer(page).pressSequentially('Сегодня');
  await Promise.all([send(friend, '👍'), isMissing]);
  await send(friend, 'https://example.com');
  await sleep(5000);
  await page.keyboard.type(' был длинный день');
  await expect(composer(page)).toHaveText('Сегодня был длинный день');
});

test('whoever keeps such a page is told again when he opens what it lacks, and not in between', async ({
  browser,
  baseURL,
}) => {
  const { igor } = await newFriends(baseURL);
  const page = await openWindow(browser, WIDE);
  const release = await releases(page);
  const hasStarted = page.waitForResponse(/call-engine/); // the last that a start fetches by itself
  await signIn(page, igor.email, igor.password);
  await hasStarted;
  // It has begun anew for this version before, in vain.
  await page.evaluate(() => {
    const build = document.body.querySelector<HTMLScriptElement>('script[src]')!.src;
    sessionStorage.setItem(`brantlow:old-page:${build}`, '1');
  });
  release();
  const later = page.getByRole('button', { name: 'Позже' });
  for (const _ of ['first', 'again']) {
    await page.getByRole('tab', { name: 'Звонки' }).click();
    await sleep(1000); // nobody answers sooner
    await later.click();
    await page.getByRole('tab', { name: 'Чаты' }).click();
    await sleep(7000); // the screen is still asked for
    await expect(later).toHaveCount(0);
  }
});

test('a lost request leaves no icon empty', async ({ browser, baseURL }) => {
  const { igor } = await newFriends(baseURL);
  const page = await openWindow(browser, WIDE);
  const lost = new Set<string>();
  await page.route('**/*.ttf', (route) => {
    const url = route.request().url();
    if (lost.has(url)) return route.fallback();
    lost.add(url);
    return route.abort();
  });
  await signIn(page, igor.email, igor.password);
  const failed = () =>
    page.evaluate(() => [...document.fonts].filter(({ status }) => status !== 'loaded').length);
  await expect.poll(failed).toBe(0);
  expect(lost.size).toBeGreaterThan(0);
});

test('a page begins anew when the line has lost a script that it cannot start without', async ({ page }) => {
  await page.route('**/web/index-*.js', (route) => route.abort(), { times: 1 });
  await page.goto('/login');
  await expect(page.getByPlaceholder('Пароль')).toBeVisible();
});
