import { expect, type Locator, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { DEMO_PASSWORD } from './environment.ts';
import { chatRow, composer, createFriends, recordingTimer, signIn, WIDE, waitUntilStable } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test.use({ ...WIDE, actionTimeout: 5000 });

/**
 * Moves the focus to an element by pressing one key repeatedly. Fails if the focus was lost: it would take
 * more presses from there.
 */
async function focusByKey(target: Locator, key = 'Tab', maxPresses = 12) {
  const isFocused = () => target.evaluate((element) => element === document.activeElement);
  for (let count = 0; count < maxPresses && !(await isFocused()); count++)
    await target.page().keyboard.press(key);
  await expect(target).toBeFocused({ timeout: 1 });
}

async function activateByKey(
  target: Locator,
  key: 'Enter' | 'Space',
  navigationKey?: string,
  maxPresses?: number,
) {
  await focusByKey(target, navigationKey, maxPresses);
  await target.page().keyboard.press(key);
}

const button = (inside: Page | Locator, name: string | RegExp) =>
  inside.getByRole('button', { name, exact: true });
const ownMessage = (page: Page) => page.getByRole('article', { name: /^Вы,/ }).last();

test('Enter moves through the sign-in form and submits it', async ({ page }) => {
  await page.goto('/login');
  await page.getByPlaceholder('Email или телефон').fill('lena_orlova@example.com');
  await page.keyboard.press('Enter');
  await page.keyboard.type(DEMO_PASSWORD);
  await page.keyboard.press('Enter');
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
});

test("selecting a chat focuses its composer; Escape ends a reply, then a search, then returns to the chat's row", async ({
  page,
  baseURL,
}) => {
  const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  await sendMessagesAs(baseURL, writer.username, reader.username, ['Привет!']);
  await signIn(page, reader.email, reader.password);
  const chat = chatRow(page, writer.displayName);
  await chat.click();
  await expect(composer(page)).toBeFocused();
  const message = page.getByRole('article', { name: new RegExp(writer.displayName) });
  await expect(message).toContainText('Привет!');

  // Enter on a message that was clicked does nothing, and must not throw.
  const pageErrors: Error[] = [];
  page.on('pageerror', (error) => pageErrors.push(error));
  await message.click();
  await page.keyboard.press('Enter');
  expect(pageErrors).toEqual([]);

  await page.getByPlaceholder('Поиск чатов').fill('никто');
  await button(message, 'Ответить').click();
  await page.keyboard.press('Escape');
  await expect(button(page, 'Не отвечать')).toHaveCount(0);
  await expect(page.getByPlaceholder('Поиск чатов')).toHaveValue('никто');
  await page.keyboard.press('Escape');
  await expect(page.getByPlaceholder('Поиск чатов')).toHaveValue('');
  await expect(composer(page)).toBeVisible();

  await composer(page).click();
  await page.keyboard.press('Escape');
  await expect(composer(page)).toHaveCount(0);
  await expect(chat).toBeFocused();
});

test('without a mouse, a user finds a chat, replies, edits and deletes, and never loses the focus', async ({
  page,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  await signIn(page, igor.email, igor.password);
  const search = page.getByPlaceholder('Поиск чатов');
  await page.setViewportSize({ width: 1280, height: 500 });
  await page.getByText('Вам может быть интересно').hover();
  await page.mouse.wheel(0, 200);
  await expect(button(page, 'Поиск')).toBeVisible(); // the field has scrolled away with the first rows
  await waitUntilStable(() => search.boundingBox()); // the wheel would scroll the focused field away again
  await focusByKey(search);
  await search.click({ trial: true }); // nothing covers it
  await page.setViewportSize(WIDE.viewport);
  await page.keyboard.type('Марина');
  await activateByKey(chatRow(page, 'Марина Ветрова').first(), 'Enter');
  await expect(composer(page)).toBeFocused();

  await activateByKey(button(page.getByRole('log'), 'Ответить').last(), 'Space', 'Shift+Tab');
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type('Хорошо');
  await page.keyboard.press('Enter');
  const message = ownMessage(page);
  await expect(message).toContainText('Хорошо');
  await expect(composer(page)).toBeFocused();

  const menu = button(message, 'Меню сообщения');
  const choose = async (name: string) => {
    await activateByKey(menu, 'Enter', 'Shift+Tab');
    await activateByKey(page.getByRole('menuitem', { name }), 'Space', 'ArrowDown');
  };
  await choose('Изменить');
  await expect(composer(page)).toBeFocused();
  await page.keyboard.type('!');
  await page.keyboard.press('Enter');
  await expect(message).toContainText('Хорошо!');
  await expect(composer(page)).toBeFocused();

  await choose('Удалить');
  await expect(page.getByRole('dialog')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(menu).toBeFocused();
  await expect(menu).toHaveCSS('outline-style', 'solid');
  await choose('Удалить');
  await activateByKey(button(page.getByRole('dialog'), 'Удалить'), 'Space');
  await expect(page.getByText('Хорошо!')).toHaveCount(0);
  await expect(composer(page)).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(chatRow(page, 'Марина Ветрова')).toBeFocused();
});

test('elements that the keyboard reaches in a chat are visible, and not behind the composer', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendMessagesAs(baseURL, marina.username, igor.username, Array(30).fill('Привет!'));
  await signIn(page, igor.email, igor.password);
  await chatRow(page, 'Марина Ветрова').click();
  await expect(composer(page)).toBeFocused();

  const messages = page.getByRole('log');
  await page.keyboard.press('Tab');
  await messages.focus();
  await expect(messages).toHaveCSS('outline-style', 'solid');
  const composerBox = await composer(page).boundingBox();
  await button(messages, 'Ответить').first().focus();
  for (let count = 0; count < 40; count++) {
    await page.keyboard.press('Tab');
    const focusedBox = await page.locator(':focus').boundingBox();
    expect(focusedBox!.y + focusedBox!.height).toBeLessThanOrEqual(composerBox!.y);
  }
});

test('without a mouse, a user sends a file and a voice message, and browses an album', async ({
  page,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  await signIn(page, igor.email, igor.password);
  await activateByKey(chatRow(page, 'Марина Ветрова'), 'Enter');
  await expect(composer(page)).toBeFocused();

  await activateByKey(button(page, 'Прикрепить'), 'Space');
  const fileChooser = page.waitForEvent('filechooser');
  await activateByKey(button(page, /Внутреннее хранилище/), 'Enter', 'Tab', 30);
  await (await fileChooser).setFiles({
    name: 'Список.txt',
    mimeType: 'text/plain',
    buffer: Buffer.from('Чай'),
  });
  await expect(composer(page)).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(ownMessage(page)).toContainText('Список.txt');

  await activateByKey(button(page, 'Записать голосовое сообщение'), 'Space');
  const send = button(page, 'Отправить');
  await expect(send).toBeFocused();
  await expect(recordingTimer(page)).toBeVisible();
  await page.keyboard.press('Space');
  await expect(button(ownMessage(page), 'Слушать голосовое сообщение')).toBeVisible();
  await expect(composer(page)).toBeFocused();

  await dropPhotos(composer(page), 2);
  await activateByKey(send, 'Space');
  const secondPhoto = button(ownMessage(page), 'Фото 2');
  await activateByKey(secondPhoto, 'Enter', 'Shift+Tab');
  const viewer = page.getByRole('dialog', { name: 'Просмотр фото' });
  await expect(viewer).toHaveAttribute('aria-modal', 'true');
  await expect(viewer.getByText('2 / 2')).toBeVisible();
  await activateByKey(button(viewer, '1 из 2'), 'Space');
  await expect(viewer.getByText('1 / 2')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(secondPhoto).toBeFocused();
});

test('without a mouse, a user creates a group and changes a setting', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await signIn(page, igor.email, igor.password);
  await activateByKey(button(page, 'Меню'), 'Space');
  await activateByKey(page.getByRole('menuitem', { name: 'Создать группу' }), 'Space', 'ArrowDown');
  await activateByKey(page.getByPlaceholder('Название группы'), 'Enter');
  await page.keyboard.type('Поход');
  const form = page.getByRole('dialog', { name: 'Новая группа' });
  const memberSearch = form.getByPlaceholder(/Найти участников/);
  await focusByKey(memberSearch);
  await page.keyboard.type(marina.username);
  await activateByKey(button(form, /Марина Ветрова/).last(), 'Space');
  await expect(memberSearch).toHaveValue('');
  await activateByKey(button(form, 'Создать группу'), 'Space');
  await expect(composer(page)).toBeFocused();

  for (const name of ['Контакты', 'Профиль']) {
    const tab = page.getByRole('tab', { name });
    await activateByKey(tab, 'Space', 'Shift+Tab', 30);
    await expect(tab).toHaveAttribute('aria-selected', 'true');
    await expect(tab).toBeFocused();
  }
  const appearance = button(page, /^Интерфейс/);
  await activateByKey(appearance, 'Enter', 'Shift+Tab', 20);
  const light = page.getByRole('radio', { name: 'Светлая' });
  await activateByKey(light, 'Space');
  await expect(light).toBeChecked();
});

test('without a mouse, a user answers and ends a call, and is back in the chat afterwards', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const [igorPage, marinaPage] = await Promise.all([openWindow(browser, WIDE), openWindow(browser, WIDE)]);
  await Promise.all([
    signIn(igorPage, igor.email, igor.password),
    signIn(marinaPage, marina.email, marina.password),
  ]);
  await chatRow(igorPage, 'Марина Ветрова').click();
  await chatRow(marinaPage, 'Игорь Соколов').click();
  await expect(marinaPage.getByText('В сети')).toBeVisible();
  await button(marinaPage, 'Позвонить').click();

  const call = igorPage.getByRole('dialog', { name: 'Звонок' });
  await activateByKey(button(call, 'Ответить'), 'Space');
  const endButton = button(call, 'Завершить');
  await expect(endButton).toBeVisible();
  await expect(call.getByText('00:01')).toBeVisible(); // until then the call ignores all keys
  await expect(endButton).not.toBeFocused();
  await activateByKey(endButton, 'Space');
  await expect(call).toHaveCount(0);
  await expect(composer(igorPage)).toBeFocused();
});
