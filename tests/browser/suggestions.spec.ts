import { expect, type Page } from '@playwright/test';
import { callApiAs, createUser } from './control.ts';
import { composer, createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last();

test.use(WIDE);

test('Enter and Tab complete a mention, but Enter sends one that is typed in full', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const vera = await createUser(baseURL, { displayName: 'Вера Ветрова' });
  const memberIds = [marina.userId, vera.userId];
  await callApiAs(baseURL, igor.username, 'POST', '/conversations/group', { memberIds });
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /^Группа/ }).click();
  await composer(page).click();
  const suggestions = page.getByRole('button', { name: /Ветрова @/ });
  const type = async (text: string, ...keys: string[]) => {
    await page.keyboard.type(text);
    for (const key of keys) await page.keyboard.press(key);
  };

  await type('@вет');
  await expect(suggestions).toHaveCount(2);
  const mentions = await suggestions.evaluateAll((rows) =>
    rows.map((row) => /@\S+/.exec(row.textContent)![0]),
  );
  await page.keyboard.press('Enter');
  // Selects the second suggestion: the selection stops at the end of the list.
  await type('@вет', 'ArrowDown', 'ArrowDown', 'ArrowUp', 'ArrowDown', 'Tab');
  await expect(composer(page)).toHaveText(`${mentions.join(' ')} `);

  await type('@вет', 'Escape');
  await expect(suggestions).toHaveCount(0);
  await page.keyboard.press('Enter');
  const messages = page.getByRole('log').getByRole('article');
  await expect(messages).toHaveText([/Ветрова .+ Ветрова @вет/]);
  await type(mentions[0]!);
  await expect(suggestions).toHaveCount(1);
  await page.keyboard.press('Enter');
  await expect(messages).toHaveCount(2);
});

test('Enter selects a bot command immediately, but an inline result only after an arrow key', async ({
  page,
  baseURL,
}) => {
  const igor = await createUser(baseURL);
  await signIn(page, igor.email, igor.password);
  await page.getByPlaceholder('Поиск чатов').fill('echo_demo_bot');
  await page.getByText('Эхо (@echo_demo_bot)').click();
  await button(page, 'Начать').click();
  const timeline = page.getByRole('log');
  await page.getByRole('textbox', { name: 'Крикните что-нибудь' }).click();
  await page.keyboard.type('/hi');
  await expect(button(page, '/hide Убрать клавиатуру')).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(timeline.getByText('/hide', { exact: true })).toBeVisible();

  await composer(page).click();
  await page.keyboard.type('@echo_demo_bot эй');
  await expect(button(page, 'ЭЙ Громко')).toBeVisible();
  await page.keyboard.press('Enter');
  await expect(timeline.getByText('@echo_demo_bot эй').first()).toBeVisible();
  await page.keyboard.type('@echo_demo_bot эй');
  await expect(button(page, 'ЭЙ Громко')).toBeVisible();
  for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
  await expect(timeline.getByText('ЭЙ', { exact: true }).first()).toBeVisible();
  await expect(timeline.getByText('via @echo_demo_bot')).toBeVisible();
});

test('a click completes a mention, or sends the typed word as an emoji and the typed emoji as a sticker', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await callApiAs(baseURL, marina.username, 'POST', '/conversations/group', { memberIds: [igor.userId] });
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /^Группа/ }).click();
  await composer(page).click();

  await page.keyboard.type('Привет, @вет');
  await button(page, `Марина Ветрова @${marina.username}`).click();
  await page.keyboard.type('!');
  await expect(composer(page)).toHaveText(`Привет, @${marina.username} !`);
  await page.keyboard.press('Enter');

  const timeline = page.getByRole('log');
  const emoji = button(page, 'Отправить 🔥');
  await page.keyboard.type('огон');
  await expect(emoji).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(emoji).toHaveCount(0);
  await page.keyboard.type('ь');
  await emoji.click();
  await expect(composer(page)).toHaveText('');
  await expect(timeline.getByText('огонь')).toHaveCount(0);

  const stickers = button(page, 'Стикер 👋');
  await page.keyboard.type('👋');
  await expect(stickers).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(stickers).toHaveCount(0);
  await page.keyboard.press('Backspace');
  await page.keyboard.type('👋');
  await stickers.click();
  await expect(timeline.getByLabel('Стикер')).toBeVisible();
  await expect(composer(page)).toHaveText('');
  await expect(stickers).toHaveCount(0);
});
