import { expect } from '@playwright/test';
import { DEMO_PASSWORD } from './address.ts';
import { newPerson, say } from './control.ts';
import { chatRow, composer, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

test.use(WIDE);

test('Enter leads through the sign-in', async ({ page }) => {
  await page.goto('/login');
  await page.getByPlaceholder('Email или телефон').fill('lena_orlova@example.com');
  await page.keyboard.press('Enter');
  await page.keyboard.type(DEMO_PASSWORD);
  await page.keyboard.press('Enter');
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
});

test('a chosen chat can be written in at once, and Escape leads back to its row, but first out of a search', async ({
  page,
  baseURL,
}) => {
  const [reader, writer] = await Promise.all([newPerson(baseURL), newPerson(baseURL)]);
  await say(baseURL, writer.username, reader.username, ['Привет!']);
  await signIn(page, reader.email, reader.password);
  const chat = chatRow(page, writer.displayName);
  await chat.click();
  await expect(composer(page)).toBeFocused();
  const message = page.getByRole('article', { name: new RegExp(writer.displayName) });
  await expect(message).toContainText('Привет!');

  const faults: Error[] = [];
  page.on('pageerror', (fault) => faults.push(fault));
  await message.click();
  await page.keyboard.press('Enter');
  expect(faults).toEqual([]);

  await page.getByPlaceholder('Поиск чатов').fill('никто');
  await page.keyboard.press('Escape');
  await expect(page.getByPlaceholder('Поиск чатов')).toHaveValue('');
  await expect(composer(page)).toBeVisible();

  await composer(page).click();
  await page.keyboard.press('Escape');
  await expect(composer(page)).toHaveCount(0);
  await expect(chat).toBeFocused();
});
