import { readFileSync } from 'node:fs';
import { expect, type Page } from '@playwright/test';
import { callApiAs } from './control.ts';
import { createFriends, openAs, setVisibility, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const field = (page: Page) => page.getByRole('textbox', { name: 'Что нового?' });
const sendButton = (page: Page) => page.getByRole('button', { name: 'Отправить', exact: true });

async function openFeed(page: Page, { email, password }: { email: string; password: string }) {
  await signIn(page, email, password);
  await page.getByRole('tab', { name: 'Лента' }).click();
}

async function attach(
  page: Page,
  menuItem: string,
  files: { name: string; mimeType: string; buffer: Buffer }[],
) {
  await page.getByRole('button', { name: 'Прикрепить' }).click();
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: menuItem }).click();
  await (await chooser).setFiles(files);
}

test('a post whose upload was interrupted waits above the feed, and is sent once after a reload', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await callApiAs(baseURL, marina.username, 'POST', `/contacts/${igor.userId}`);
  const [writer, reader] = await Promise.all([openWindow(browser), openWindow(browser)]);
  await Promise.all([openFeed(writer, marina), openFeed(reader, igor)]);

  await writer.route(/\/attachments/, (route) => route.abort());
  await writer.getByRole('button', { name: 'Новая запись в ленту' }).click();
  await field(writer).fill('План на субботу');
  await attach(writer, 'Файл', [{ name: 'план.txt', mimeType: 'text/plain', buffer: Buffer.from('Лес') }]);
  await expect(writer.getByText('план.txt')).toBeVisible();
  // The second click hits neither the post nor the tabs below.
  await sendButton(writer).dblclick({ delay: 80 });
  await expect(writer.getByText(/Ждёт отправки/)).toBeVisible();
  await writer.reload();
  await expect(writer.getByText(/Ждёт отправки/)).toBeVisible();
  await writer.unroute(/\/attachments/);
  await writer.getByRole('button', { name: 'Повторить' }).click();

  for (const page of [writer, reader]) await expect(page.getByText('План на субботу')).toHaveCount(1);
  await expect(writer.getByText(/Ждёт отправки/)).toHaveCount(0);
  await expect(reader.getByText('план.txt')).toBeVisible();
});

test("a draft post survives a reload, a resize and the browser's back button", async ({
  browser,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  const page = await openWindow(browser, { viewport: { width: 1500, height: 900 } });
  await openFeed(page, igor);
  await field(page).fill('Куда поедем?');
  await page.reload();
  await expect(field(page)).toHaveValue('Куда поедем?');
  await page.getByRole('button', { name: 'Прикрепить' }).click();
  await page.getByRole('button', { name: 'Опрос' }).click();
  await page.getByPlaceholder('Текст вопроса').fill('Лес или озеро?');
  await page.setViewportSize({ width: 600, height: 900 });
  await page.goBack();
  await expect(page).toHaveURL(/chats$/);
  for (const [index, answer] of ['Лес', 'Озеро'].entries()) {
    await page.getByPlaceholder(/Ответ/).nth(index).fill(answer);
  }
  await page.getByRole('button', { name: 'Создать' }).click();

  await page.getByRole('button', { name: 'Новая запись в ленту' }).click();
  for (const state of ['hidden', 'visible'] as const) await setVisibility(page, state);
  await page.waitForTimeout(500); // a closing sheet would be gone by then
  await expect(field(page)).toHaveValue('Куда поедем?');
  await expect(page.getByText('Лес или озеро?')).toBeVisible();
  await sendButton(page).click();
  await expect(page.getByText('Куда поедем?')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Новая запись в ленту' })).toBeVisible();
  await expect(page.getByText('Озеро', { exact: true })).toBeVisible();
});

test('a voice recording for the feed pauses while its composer is out of view', async ({
  browser,
  baseURL,
}) => {
  const { marina } = await createFriends(baseURL);
  const page = await openWindow(browser, { viewport: { width: 1280, height: 600 } });
  await openFeed(page, marina);
  const buffer = readFileSync('server/demo/files/noch.jpg');
  await attach(page, 'Фото или видео', [{ name: 'ночь.jpg', mimeType: 'image/jpeg', buffer }]);
  await sendButton(page).click();
  await expect(page.getByRole('article').getByRole('button', { name: /^Фото/ })).toBeVisible();

  const resumeButton = page.getByRole('button', { name: 'Продолжить запись' });
  await page.getByRole('button', { name: 'Записать голосовое сообщение' }).click();
  await expect(page.getByText('0:02').first()).toBeVisible();
  await expect(resumeButton).toHaveCount(0);
  await page.mouse.move(480, 450);
  await page.mouse.wheel(0, 500);
  await expect(page.getByRole('button', { name: 'Новая запись', exact: true })).toBeVisible();
  await page.mouse.wheel(0, -500);
  await resumeButton.click();
  await expect(resumeButton).toHaveCount(0);
  await page.mouse.click(480, 450); // on the photo, which is in view without scrolling
  await expect(page.getByRole('dialog', { name: 'Просмотр фото' })).toBeVisible();
  await page.keyboard.press('Escape');
  await resumeButton.click();
  await sendButton(page).click();
  await expect(page.getByRole('article').getByRole('button', { name: /голосовое сообщение$/ })).toBeVisible();
});

test('switching from the post composer to search shows the search field, and Escape returns to the feed', async ({
  browser,
}) => {
  const page = await openAs(browser, 'marina_v', WIDE);
  await page.getByRole('tab', { name: 'Лента' }).click();
  await page.getByRole('article').first().hover();
  await expect(async () => {
    await page.mouse.wheel(0, 500);
    await page.getByRole('button', { name: 'Новая запись' }).click({ timeout: 1000 });
  }).toPass();
  await expect(field(page).last()).toBeFocused();
  await page.getByRole('button', { name: 'Поиск', exact: true }).click();
  const search = page.getByPlaceholder('Поиск по ленте');
  await expect(search).toBeFocused();
  await search.click({ trial: true }); // nothing covers it
  await search.fill('нет такого');
  await expect(page.getByRole('article')).toHaveCount(0);
  await search.press('Escape');
  await expect(page.getByRole('article').first()).toBeVisible();
});
