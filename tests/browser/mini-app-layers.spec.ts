import { expect, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import {
  cancelReload,
  chatRow,
  countUnread,
  createFriends,
  goTo,
  signIn,
  WIDE,
  waitUntilStable,
} from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

const openApp = (page: Page, bot: string) => goTo(page, `/miniapp/${bot}`);

/** Returns a text field that is empty again if the mini app has reloaded. */
const findNoteField = (page: Page, bot: string) =>
  page.frameLocator(`iframe[title="${bot}"]`).getByLabel('Заметка');

async function signInAndOpenApp(page: Page, baseURL: string | undefined) {
  const { email, password } = await createUser(baseURL, { displayName: 'Анна Белова' });
  await signIn(page, email, password);
  await openApp(page, 'echo_demo_bot');
  await page.getByRole('button', { name: 'Начать' }).click();
  await findNoteField(page, 'Эхо').fill('первая');
}

test('a minimised mini app that keeps taking the focus is closed, even if it returns it each time', async ({
  browser,
  baseURL,
}) => {
  const page = await openWindow(browser, WIDE);
  await signInAndOpenApp(page, baseURL);
  await page.getByRole('button', { name: 'Свернуть' }).last().click();
  await findNoteField(page, 'Эхо').evaluate(() => {
    setInterval(() => {
      window.focus();
      setTimeout(() => parent.focus(), 5);
    }, 100);
  });
  await expect(page.locator('iframe')).toHaveCount(0);
});

test('up to three minimised mini apps keep their state, and are restored from the bar', async ({
  browser,
  baseURL,
}) => {
  const page = await openWindow(browser, { viewport: { width: 390, height: 800 }, hasTouch: true });
  await signInAndOpenApp(page, baseURL);
  const { swipe } = await createFinger(page);
  await swipe({ x: 195, y: 20 }, { x: 195, y: 400 }); // down, which minimises the mini app
  const bar = page.getByRole('button', { name: 'Развернуть мини-приложение' });
  await expect(bar).toContainText('Эхо');
  // A minimised page can neither restore itself nor take the keyboard focus.
  await findNoteField(page, 'Эхо').evaluate((note) => note.scrollIntoView());
  await expect(findNoteField(page, 'Эхо')).not.toBeInViewport();
  await findNoteField(page, 'Эхо').evaluate((note) => note.focus());
  await expect(page.locator('iframe')).not.toBeFocused();
  await swipe({ x: 195, y: 780 }, { x: 195, y: 600 }); // up from the bar, which restores it
  await expect(bar).toHaveCount(0);
  await expect(findNoteField(page, 'Эхо')).toBeInViewport();

  await openApp(page, 'yard_weather_bot');
  await findNoteField(page, 'Погода во дворе').fill('вторая');
  await openApp(page, 'word_of_day_bot');
  await findNoteField(page, 'Слово дня').fill('третья');
  const lastSheet = page.getByRole('dialog', { name: 'Слово дня' });
  const minimizeButton = lastSheet.getByRole('button', { name: 'Свернуть' }).first();
  await minimizeButton.click({ position: { x: 195, y: 50 } });
  const switcher = page.getByRole('button', { name: 'Открытые мини-приложения' });
  await expect(switcher).toContainText('Слово дня и ещё 2');
  for (const [bot, note] of [
    ['Эхо', 'первая'],
    ['Погода во дворе', 'вторая'],
    ['Слово дня', 'третья'],
  ] as const) {
    await switcher.click();
    await page.getByRole('button', { name: `Открыть ${bot}` }).click();
    await expect(findNoteField(page, bot)).toBeInViewport();
    await expect(findNoteField(page, bot)).toHaveValue(note);
    await page.getByRole('dialog', { name: bot }).getByRole('button', { name: 'Свернуть' }).last().click();
  }

  // A fourth one closes the oldest.
  await openApp(page, 'secretary_demo_bot');
  await expect(page.locator('iframe[title="Секретарь"]')).toBeInViewport();
  await expect(page.locator('iframe')).toHaveCount(3);
  await expect(page.locator('iframe[title="Эхо"]')).toHaveCount(0);
});

test('a mini app keeps running at every window size', async ({ browser, baseURL }) => {
  const page = await openWindow(browser, WIDE);
  await signInAndOpenApp(page, baseURL);
  const app = page.frameLocator('iframe');
  const sheet = page.getByRole('dialog', { name: 'Эхо' });
  const search = page.getByPlaceholder('Поиск чатов');
  await search.focus();
  await expect(search).not.toBeFocused(); // covered elements cannot take the focus
  await app.getByRole('button', { name: 'Во весь экран' }).click();
  await expect(app.getByRole('log')).toContainText('"height":800');
  await app.getByRole('button', { name: 'Обычный размер' }).click();
  await app.getByRole('button', { name: 'Главная' }).click();
  await expect(app.getByRole('log')).toContainText('"height":608');
  await sheet.getByRole('button', { name: 'Главная кнопка' }).click();
  await expect(app.getByRole('log')).toContainText('main_button_pressed');
  await page.setViewportSize({ width: 390, height: 700 });
  await expect(app.getByRole('log')).toContainText('"height":572');

  await app.getByRole('button', { name: 'Назад' }).click();
  await sheet.getByRole('button', { name: 'Назад' }).click();
  await expect(app.getByRole('log')).toContainText('back_button_pressed');
  await expect(findNoteField(page, 'Эхо')).toHaveValue('первая');
});

test('the button that opened a mini app restores it, and opening another one of the same bot asks first', async ({
  browser,
  baseURL,
}) => {
  const page = await openWindow(browser, { viewport: { width: 390, height: 800 }, hasTouch: true });
  const { email, password } = await createUser(baseURL);
  await signIn(page, email, password);
  await page.getByPlaceholder('Поиск чатов').fill('echo_demo_bot');
  await page.getByText('Эхо (@echo_demo_bot)').click();
  await page.getByRole('button', { name: 'Начать', exact: true }).click();
  await page.getByRole('button', { name: 'Ау!', exact: true }).click();
  const launchButtons = page.getByRole('log').getByRole('button', { name: /^(Приложение|Чужая страница)$/ });
  const note = findNoteField(page, 'Эхо');
  const minimize = async () => {
    await page.getByRole('dialog', { name: 'Эхо' }).getByRole('button', { name: 'Свернуть' }).last().click();
    await expect(note).not.toBeInViewport();
  };

  await launchButtons.first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Начать', exact: true }).click();
  await note.fill('не сохранено');
  await page.frameLocator('iframe').getByRole('button', { name: 'Спросить при закрытии' }).click();
  await minimize();
  await cancelReload(page);
  await launchButtons.first().click();
  await expect(note).toBeInViewport();
  await expect(note).toHaveValue('не сохранено');

  await minimize();
  await launchButtons.last().click();
  const closePrompt = page.getByRole('dialog', { name: 'Закрыть мини-приложение?' });
  await expect(closePrompt).toBeVisible();
  await expect(note).toBeInViewport();
  await closePrompt.getByRole('button', { name: 'Отмена' }).click();
  await expect(note).toHaveValue('не сохранено');
  await minimize();
  await launchButtons.last().click();
  // The mini app has a button with this name, too.
  await closePrompt.getByRole('button', { name: 'Закрыть' }).click();
  await expect(note).toHaveValue('');
  await expect(page.locator('iframe')).toHaveCount(1);
});

test('messages in a chat below a mini app are marked as read once it is minimised', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, igor.email, igor.password);
  await openApp(page, 'echo_demo_bot');
  await page.getByRole('button', { name: 'Начать' }).tap();
  const minimizeButton = page
    .getByRole('dialog', { name: 'Эхо' })
    .getByRole('button', { name: 'Свернуть' })
    .last();
  await minimizeButton.tap();
  const chat = chatRow(page, marina.displayName);
  const readUnreadCount = () => countUnread(baseURL, igor.username, chat);
  await chat.tap();
  await expect.poll(readUnreadCount).toBe(0);
  await page.getByRole('button', { name: 'Развернуть мини-приложение' }).tap();
  await expect(findNoteField(page, 'Эхо')).toBeInViewport();

  await sendMessagesAs(baseURL, marina.username, igor.username, ['Ты тут?']);
  await expect(page.getByRole('log').getByText('Ты тут?')).toBeAttached();
  expect(await waitUntilStable(readUnreadCount)).toBe(1);
  await minimizeButton.tap();
  await expect.poll(readUnreadCount).toBe(0);
});
