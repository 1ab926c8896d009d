import { expect, type Page } from '@playwright/test';
import { newPerson } from './control.ts';
import { chatRow, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

test.use(WIDE);

const tab = (page: Page, name: string) => page.getByRole('tab', { name });

test('first messages make threads, which stay apart, also after a reload', async ({ page, baseURL }) => {
  const igor = await newPerson(baseURL);
  await signIn(page, igor.email, igor.password);
  await page.getByPlaceholder('Поиск чатов').fill('echo_demo_bot');
  await page.getByText('Эхо (@echo_demo_bot)').click();
  await page.getByRole('button', { name: 'Начать', exact: true }).click();
  const field = page.getByRole('textbox', { name: 'Крикните что-нибудь' });
  for (const text of ['Дача летом', 'Лыжи зимой']) {
    await field.click();
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
    await expect(tab(page, text)).toBeVisible();
  }

  const log = page.getByRole('log');
  await tab(page, 'Дача летом').click();
  await expect(log).not.toContainText('Лыжи зимой');
  await field.click();
  await page.keyboard.type('Купить гвозди');
  await page.keyboard.press('Enter');
  await expect(log.getByText('Купить гвозди')).toHaveCount(2); // the bot answers in the same thread

  await page.reload();
  await chatRow(page, 'Эхо').click();
  await tab(page, 'Лыжи зимой').click();
  await expect(log).toContainText('Лыжи зимой');
  await expect(log).not.toContainText('Купить гвозди');
  await tab(page, 'Дача летом').click();
  await expect(log.getByText('Купить гвозди')).toHaveCount(2);
});
