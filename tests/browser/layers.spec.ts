import { expect, type Page } from '@playwright/test';
import { chatRow, composer, createFriends, openFriends, signIn, WIDE, waitUntilStable } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/**
 * Simulates the back button of a mobile browser, which first closes what the page has open. Desktop browsers
 * do the same on Escape, unless the page handles the key.
 */
async function pressBack(page: Page) {
  await page.evaluate(() =>
    window.addEventListener('keydown', (event) => event.stopImmediatePropagation(), {
      capture: true,
      once: true,
    }),
  );
  await page.keyboard.press('Escape');
}

test('the back button of a phone closes the top layer, not the page below', async ({ browser }) => {
  const { marina } = await openFriends(browser);
  const url = marina.url();
  const menu = marina.getByRole('menu');
  await marina.getByRole('button', { name: 'Меню чата' }).tap();
  await expect(menu).toBeVisible();
  await pressBack(marina);
  await expect(menu).toHaveCount(0);
  await expect(composer(marina)).toBeVisible();
  await expect(marina.locator(':focus')).toHaveCSS('outline-style', 'none'); // a finger needs no focus ring

  await marina.getByRole('button', { name: 'Прикрепить' }).tap();
  const sheet = marina.getByRole('dialog');
  await expect(sheet).toBeVisible();
  await pressBack(marina);
  await expect(sheet).toHaveCount(0);

  await marina.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).tap();
  await expect(marina.getByPlaceholder('Поиск эмодзи')).toBeVisible();
  await pressBack(marina);
  await expect(marina.getByPlaceholder('Поиск эмодзи')).toHaveCount(0);
  expect(marina.url()).toBe(url);
});

test('the back button of a tablet closes the chat beside the list', async ({ browser }) => {
  const page = await openWindow(browser, { ...WIDE, hasTouch: true });
  await signIn(page, 'marina_v@example.com');
  await chatRow(page, 'Фотопрогулка').tap();
  await expect(composer(page)).toBeVisible();
  await pressBack(page);
  await expect(composer(page)).toHaveCount(0);
});

test('a menu scrolls to its end in a low window, and keeps the keyboard focus inside', async ({ page }) => {
  await page.setViewportSize({ width: 844, height: 300 });
  await signIn(page, 'marina_v@example.com');
  await chatRow(page, 'Игорь').first().click({ button: 'right' });
  const lastItem = page.getByRole('menuitem', { name: 'Удалить чат' });
  await page.keyboard.press('ArrowUp');
  await expect(lastItem).toBeFocused();
  await expect(lastItem).toBeInViewport({ ratio: 1 });
  await page.keyboard.press('Tab');
  await expect(page.getByRole('menuitem', { name: 'Отметить прочитанным' })).toBeFocused();
});

test('at 200% zoom, a phone still shows the name above a chat, and whole menus', async ({ page }) => {
  await page.setViewportSize({ width: 195, height: 400 });
  await signIn(page, 'marina_v@example.com');
  await chatRow(page, 'Игорь').first().click();
  const name = page.getByRole('heading', { name: /^Игорь/ });
  await expect.poll(async () => (await name.boundingBox())?.width).toBeGreaterThan(50);
  await page.getByRole('button', { name: 'Меню чата' }).click();
  await expect(page.getByRole('menu')).toBeInViewport({ ratio: 1 });
  await page.goto('/feed');
  await page.getByRole('button', { name: 'Что показывать' }).click();
  await expect(page.getByRole('dialog', { name: 'Показывать в ленте' })).toBeInViewport({ ratio: 1 });
});

test('a click in the open chat closes a menu of the list beside it', async ({ browser }) => {
  const { igor } = await openFriends(browser);
  const menu = igor.getByRole('menu');
  await chatRow(igor, 'Марина Ветрова').click({ button: 'right' });
  await expect(menu).toBeVisible();
  await composer(igor).click();
  await expect(menu).toHaveCount(0);
  await expect(composer(igor)).toBeFocused();
});

test('Escape closes the archive beside an open chat, or the chat if it was opened from there', async ({
  page,
}) => {
  await page.setViewportSize(WIDE.viewport);
  await signIn(page, 'marina_v@example.com');
  await chatRow(page, 'Игорь').first().click();
  const search = page.getByPlaceholder('Поиск в архиве');
  const openArchive = () => page.getByRole('button', { name: /Архивированные чаты/ }).click();
  await openArchive();
  await expect(search).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(search).toHaveCount(0);
  await expect(composer(page)).toBeVisible();

  await openArchive();
  await chatRow(page, 'Пётр Зимин').last().click();
  await expect(page.getByRole('heading', { name: /^Пётр Зимин/ })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(composer(page)).toHaveCount(0);
  await expect(search).toBeVisible();
});

for (const [size, options] of Object.entries({ wide: WIDE, narrow: {} })) {
  test(`in a ${size} window, leaving a screen closes the menus and dialogs over it`, async ({
    browser,
    baseURL,
  }) => {
    const { igor, marina } = await createFriends(baseURL);
    const page = await openWindow(browser, options);
    await signIn(page, marina.email, marina.password);
    const openMenu = () => chatRow(page, igor.displayName).click({ button: 'right' });
    await openMenu();
    await expect(page.getByRole('menu')).toBeVisible();
    await page.getByRole('tab', { name: 'Контакты' }).click();
    await page.goBack();
    await expect(chatRow(page, igor.displayName)).toBeVisible();
    await expect(page.getByRole('menu')).toHaveCount(0);

    await openMenu();
    await page.getByRole('menuitem', { name: 'Уведомления' }).click();
    await page.getByRole('menuitem', { name: 'Выключить на время…' }).click();
    await expect(page.getByRole('dialog')).toBeVisible();
    await page.goForward();
    await expect(page).toHaveURL(/contacts/);
    await expect(page.getByRole('dialog')).toHaveCount(0);
  });
}

test('Escape closes nothing in a chat that is covered by the feed', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await page.setViewportSize(WIDE.viewport);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, igor.displayName).click();
  await page.getByRole('button', { name: 'Меню чата' }).click();
  await page.getByRole('menuitem', { name: 'Поиск' }).click();
  const search = page.getByPlaceholder('Поиск по чату');
  await expect(search).toBeVisible();
  await page.getByRole('tab', { name: 'Лента' }).click();
  await expect(page.getByPlaceholder('Поиск по ленте')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await page.getByRole('tab', { name: 'Чаты' }).click();
  await expect(search).toBeVisible();
});

test("a chat left with the browser's back button opens again with the forward button", async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await signIn(page, marina.email, marina.password);
  const chat = page.getByRole('log');
  // Waits, because on a busy page the click would become a long press.
  await page.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
  // The chat already renders while the mouse button is down, and the router keeps it.
  await chatRow(page, igor.displayName).click({ delay: 300 });
  await expect(chat).toBeInViewport();
  await waitUntilStable(() => chat.boundingBox());
  await page.goBack();
  await expect(chat).not.toBeInViewport();
  await expect(page).toHaveURL(/\/chats$/); // the app goes back only once the chat has slid out
  await page.goForward();
  await expect(chat).toBeInViewport();
});

test('a profile loaded by its URL in a wide window opens over the chat list, and closes after its menu and photo', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await page.setViewportSize(WIDE.viewport);
  await signIn(page, marina.email, marina.password);
  await page.goto(`/profile/${igor.userId}`);
  await expect(chatRow(page, igor.displayName)).toBeVisible();
  await page.getByRole('dialog').getByRole('button', { name: 'Меню' }).click();
  await expect(page.getByRole('menu')).toBeVisible();
  await page.mouse.click(1, 1); // beside the profile
  await expect(page.getByRole('menu')).toHaveCount(0);
  const photo = page.getByRole('dialog').getByRole('button', { name: 'Открыть фото' });
  await photo.click();
  await expect(photo).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(photo).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL(/\/chats$/);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});
