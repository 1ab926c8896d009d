import { expect } from '@playwright/test';
import { createUser, getMailedCode } from './control.ts';
import { chatRow, composer, createFriends, dropResponse, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('the page opts out of automatic translation', async ({ page }) => {
  await page.goto('/login');
  await expect(page.getByPlaceholder('Пароль')).toBeVisible();
  expect(await page.evaluate(() => document.body.translate)).toBe(false);
});

test('a stranger whose message is refused sees why, and a phrase reveals the folder of hidden chats', async ({
  browser,
  baseURL,
}) => {
  const [{ marina: owner }, stranger] = await Promise.all([
    createFriends(baseURL),
    createUser(baseURL, { displayName: 'Гоша Ларин' }),
  ]);
  const marina = await openWindow(browser, WIDE);
  await signIn(marina, owner.email, owner.password);
  await marina.goto('/profile/privacy');
  await marina.getByRole('button', { name: /^Сообщения/ }).click();
  await marina.getByRole('radio', { name: 'Контакты' }).click();
  await expect(marina.getByRole('button', { name: /^Сообщения.*Контакты/s })).toBeEnabled();

  await marina.context().setOffline(true);
  await marina.getByRole('button', { name: /^Звонки/ }).click();
  await marina.getByRole('radio', { name: 'Никто' }).click();
  await expect(marina.getByText('Не удалось сохранить — проверьте соединение')).toBeVisible();
  await expect(marina.getByRole('button', { name: /^Звонки.*Все/s })).toBeVisible();
  await marina.context().setOffline(false);

  const gosha = await openWindow(browser);
  await signIn(gosha, stranger.email, stranger.password);
  await gosha.getByPlaceholder('Поиск чатов').fill(`@${owner.username}`);
  await gosha.getByRole('button', { name: `Марина Ветрова (@${owner.username})` }).click();
  await send(gosha, 'Здравствуйте!');
  await expect(gosha.getByText(/ограничил круг лиц/)).toBeVisible();

  const phrase = 'морской бриз';
  const codeField = marina.getByPlaceholder('••••••');
  const requestCode = async (newPhrase: string) => {
    await marina.getByPlaceholder('Фраза', { exact: true }).fill(newPhrase);
    await marina.getByPlaceholder('Повторите фразу').fill(newPhrase);
    await marina.getByRole('button', { name: 'Получить код' }).click();
    await expect(codeField).toBeVisible();
  };
  await marina.getByRole('button', { name: /Фраза скрытых чатов/ }).click();
  await dropResponse(marina, '**/hidden-chats/request-code?*');
  // The user corrects two typos: only the last phrase counts.
  await requestCode('морской брис');
  await marina.getByRole('button', { name: 'Назад', exact: true }).last().click();
  await requestCode('морской бирз');
  await marina.goto('/profile/privacy'); // reloads the page, which now only knows what it has stored
  await marina.getByRole('button', { name: /Фраза скрытых чатов/ }).click();
  await requestCode(phrase);
  await dropResponse(marina, '**/hidden-chats/confirm?*', 2);
  await codeField.fill(await getMailedCode(baseURL, owner.email));
  await expect(marina.getByText('Фраза сохранена')).toBeVisible();
  await marina.goto('/chats');
  await chatRow(marina, 'Игорь Соколов').click({ button: 'right' });
  await marina.getByText('В скрытые чаты').click();
  await expect(chatRow(marina, 'Игорь Соколов')).toHaveCount(0);
  await marina.getByPlaceholder('Поиск чатов').fill(phrase);
  await marina.getByText('Скрытые чаты').click();
  await chatRow(marina, 'Игорь Соколов').click();
  await expect(composer(marina)).toBeVisible();
  await expect(chatRow(marina, 'Игорь Соколов')).toHaveAttribute('aria-current', 'true');
  await marina.getByRole('button', { name: 'Скрыть папку' }).click();
  await expect(composer(marina)).toHaveCount(0);
});
