import { expect, type Page } from '@playwright/test';
import { act } from './control.ts';
import { composer, newFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last();

test.use(WIDE);

test('names are completed, and a word or an emoji is sent as a picture', async ({ page, baseURL }) => {
  const { igor, marina } = await newFriends(baseURL);
  await act(baseURL, marina.username, 'POST', '/conversations/group', { memberIds: [igor.userId] });
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /^Группа/ }).click();
  await composer(page).click();

  await page.keyboard.type('Привет, @вет');
  await button(page, `Марина Ветрова @${marina.username}`).click();
  await page.keyboard.type('!');
  await expect(composer(page)).toHaveText(`Привет, @${marina.username} !`);
  await page.keyboard.press('Enter');

  const log = page.getByRole('log');
  await page.keyboard.type('огонь');
  await button(page, 'Отправить 🔥').click();
  await expect(composer(page)).toHaveText('');
  await expect(log.getByText('огонь')).toHaveCount(0);

  await page.keyboard.type('👋');
  await button(page, 'Стикер 👋').click();
  await expect(log.getByLabel('Стикер')).toBeVisible();
  await expect(composer(page)).toHaveText('');
  await expect(button(page, 'Стикер 👋')).toHaveCount(0);
});
