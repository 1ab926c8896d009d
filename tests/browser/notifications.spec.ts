import { expect, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { chatRow, signIn } from './people.ts';
import { test } from './test.ts';
import { BROWSER_STATE, mockBrowser, readBrowserState, setForeground } from './walks/browser-mocks.ts';

const createThreeUsers = (url?: string) => Promise.all([createUser(url), createUser(url), createUser(url)]);

/** Returns the texts of all displayed notifications. */
const readNotifications = async (page: Page) => (await readBrowserState(page)).notifications.join();

test('clicking a notification opens its chat, even if that is covered by another chat', async ({
  page,
  baseURL,
}) => {
  const [anna, igor, marina] = await createThreeUsers(baseURL);
  for (const friend of [igor, marina])
    await sendMessagesAs(baseURL, friend.username, anna.username, ['Привет']);
  await page.addInitScript(mockBrowser, BROWSER_STATE);
  await signIn(page, anna.email, anna.password);
  await expect(chatRow(page, igor.displayName)).toBeVisible();
  for (const [friend, text] of [
    [igor, 'Первое'],
    [marina, 'Второе'],
    [igor, 'Третье'],
  ] as const) {
    await setForeground(page, false);
    await sendMessagesAs(baseURL, friend.username, anna.username, [text]);
    await expect.poll(() => readNotifications(page)).toContain(text);
    await setForeground(page, true, text);
    const message = page.getByRole('log').last().getByText(text, { exact: true });
    await expect(message).toBeInViewport();
    await expect.poll(() => message.evaluate((element) => element.checkVisibility())).toBe(true);
    await page.waitForTimeout(900); // another click right away would be ignored as accidental
  }
});

test('a chat covered by one opened from a notification reopens at its first unread message', async ({
  page,
  baseURL,
}) => {
  const [anna, igor, marina] = await createThreeUsers(baseURL);
  const oldTexts = Array.from({ length: 30 }, (_, index) => `Сообщение ${index}`);
  await sendMessagesAs(baseURL, igor.username, anna.username, oldTexts);
  await page.addInitScript(mockBrowser, BROWSER_STATE);
  await signIn(page, anna.email, anna.password);
  await chatRow(page, igor.displayName).click();
  await page.getByRole('button', { name: /^К последнему сообщению/ }).click();
  const newest = page.getByRole('log').getByText(oldTexts.at(-1)!, { exact: true });
  await expect(newest).toBeInViewport();
  await page.waitForTimeout(1000); // by then, the message is marked as read
  await page.reload();
  await expect(newest).toBeInViewport();

  await setForeground(page, false);
  await sendMessagesAs(baseURL, igor.username, anna.username, ['Первое', 'Второе', 'Третье']);
  await sendMessagesAs(baseURL, marina.username, anna.username, ['Срочно']);
  await expect.poll(() => readNotifications(page)).toContain('Срочно');
  await setForeground(page, true, 'Срочно');
  await expect(page.getByRole('log').last().getByText('Срочно')).toBeInViewport();
  await page.waitForTimeout(900); // another click right away would be ignored as accidental
  await page.getByRole('button', { name: 'Назад' }).last().click();
  await chatRow(page, igor.displayName).click();
  await expect(page.getByText('Непрочитанные сообщения')).toBeInViewport();
});

test('clicking a notification closes an unused camera, map or poll form that would cover its chat', async ({
  page,
  baseURL,
}) => {
  const [anna, igor, marina] = await createThreeUsers(baseURL);
  for (const friend of [igor, marina])
    await sendMessagesAs(baseURL, friend.username, anna.username, ['Привет']);
  await page.context().grantPermissions(['geolocation', 'camera', 'microphone']);
  await page.context().setGeolocation({ latitude: 55.75, longitude: 37.62 });
  await page.addInitScript(mockBrowser, BROWSER_STATE);
  await signIn(page, anna.email, anna.password);
  for (const [opener, role, name] of [
    ['Камера', 'button', 'Фото'],
    ['Камера', 'button', 'Видеозаметка'],
    ['Прикрепить', 'tab', 'Геопозиция'],
    ['Прикрепить', 'tab', 'Опрос'],
  ] as const) {
    await chatRow(page, igor.displayName).click();
    await page.getByRole('button', { name: opener, exact: true }).click();
    await page.getByRole(role, { name, exact: true }).click();
    await setForeground(page, false);
    await sendMessagesAs(baseURL, marina.username, anna.username, [name]);
    await expect.poll(() => readNotifications(page)).toContain(name);
    await page.waitForTimeout(900); // right after a chat was opened, a click is ignored as accidental
    await setForeground(page, true, name);
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expect(page.getByRole('log').last().getByText(name, { exact: true })).toBeInViewport();
    await page.getByRole('button', { name: 'Назад' }).last().click();
  }
});
