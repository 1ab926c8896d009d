import { expect, type Page } from '@playwright/test';
import { startBot } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const input = (page: Page) => page.getByRole('textbox', { name: 'Крикните что-нибудь' });

test('a user starts a bot, taps its buttons, queries it inline and watches it write a reply', async ({
  page,
}) => {
  await startBot(page, 'echo_demo_bot', 'Эхо');
  const timeline = page.getByRole('log');

  await button(page, 'Ау!').dblclick();
  await button(page, 'Подсказка').click();
  await expect(page.getByText('Нажатие дошло')).toBeVisible();
  await button(page, 'Окно').click();
  await expect(page.getByText('Окно закрывается кнопкой')).toBeVisible();
  await button(page, 'ОК').click();
  await expect(button(page, 'Подсказка')).toHaveCount(1); // the bot got one message from the double click

  await input(page).click();
  await page.keyboard.type('@echo_demo_bot эй');
  await page.getByText('Громко').click();
  await expect(timeline.getByText('via @echo_demo_bot')).toBeVisible();
  await expect(input(page)).toHaveText('');

  // The finished message keeps the row in which it was being written.
  await button(page, '/draft').click();
  const reply = timeline.locator('[data-index]').filter({ hasText: 'Однажды в горах' });
  const draftRow = await reply.elementHandle();
  await expect(reply).toContainText('▍');
  await expect(reply).not.toContainText('▍');
  await expect(reply).toContainText('Так появились первые боты.');
  expect(await draftRow?.evaluate((row) => row.isConnected)).toBe(true);

  await button(page, '/hide').click();
  await expect(page.getByRole('textbox', { name: 'Сообщение' })).toBeVisible();
  await expect(button(page, 'Ау!')).toHaveCount(0);

  await button(page, 'Меню бота').click();
  const command = page.getByRole('menuitem', { name: /^Показать клавиатуру/ });
  await expect(command).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(command).toHaveCount(0);
});

test('on a phone, a keyboard that the bot sends while the user is typing opens with one tap', async ({
  browser,
}) => {
  const page = await openWindow(browser, { hasTouch: true });
  await startBot(page, 'echo_demo_bot', 'Эхо');
  await input(page).tap();
  await page.keyboard.type('/once');
  await button(page, 'Отправить').tap();
  await expect(page.getByRole('log')).toContainText('Да или нет?');
  await button(page, 'Кнопки бота').tap();
  await expect(button(page, 'Да')).toBeVisible();
});
