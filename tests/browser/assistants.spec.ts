import { expect, type Page } from '@playwright/test';
import { callApiAs, sendMessagesAs } from './control.ts';
import { chatRow, createFriends, signIn } from './people.ts';
import { test } from './test.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const choose = (page: Page, name: string) => page.getByRole('menuitem', { name }).click();

test('an assistant answers one chat on behalf of the user, and stays silent while it is paused', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await signIn(page, igor.email, igor.password);
  await page.getByPlaceholder('Поиск чатов').fill('secretary_demo_bot');
  await page.getByText('Секретарь (@secretary_demo_bot)').click();
  await button(page, 'Начать').click();
  const timeline = page.getByRole('log');
  await expect(timeline.getByText('Я отвечаю вместо вас')).toBeVisible();

  await page.goto('/chats');
  await chatRow(page, marina.displayName).click();
  const switchAllAssistants = async (label: string) => {
    await page.goto('/chats');
    await button(page, 'Меню').click();
    await choose(page, label);
    await chatRow(page, marina.displayName).click();
  };
  await button(page, 'Меню чата').click();
  await choose(page, 'Ассистент: выключен');
  await choose(page, 'Секретарь');
  const replies = timeline.getByText('Хороший вопрос!');
  await button(page, 'Меню чата').click();
  await expect(page.getByRole('menuitem', { name: 'Ассистент: Секретарь' })).toBeVisible();
  await page.keyboard.press('Escape');

  await sendMessagesAs(baseURL, marina.username, igor.username, ['Ты где?']);
  await expect(replies).toHaveCount(1);
  await expect(timeline.getByText('Ответил бот @secretary_demo_bot')).toBeVisible();

  // Changes made on another device.
  const { rules } = await callApiAs<{ rules: object[] }>(baseURL, igor.username, 'GET', '/secretaries');
  for (const [activeRules, label] of [
    [[], 'Ассистент: выключен'],
    [rules, 'Ассистент: Секретарь'],
  ] as const) {
    await callApiAs(baseURL, igor.username, 'PUT', '/secretaries', { paused: false, rules: activeRules });
    await button(page, 'Меню чата').click();
    await expect(page.getByRole('menuitem', { name: label })).toBeVisible();
    await page.keyboard.press('Escape');
  }

  await switchAllAssistants('Выключить ассистента');
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Ау?']);
  await expect(timeline.getByText('Ау?')).toBeVisible();
  await switchAllAssistants('Включить ассистента');
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Ты тут?']);
  await expect(replies).toHaveCount(2);
});
