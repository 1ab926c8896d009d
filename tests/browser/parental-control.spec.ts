import { expect, type Page } from '@playwright/test';
import { createUser, getMailedCode, getMailedPassword, simulateCallFrom } from './control.ts';
import { chatRow, composer, dropResponse, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/** Searches for a user who is not a contact yet, and opens a chat with them. */
async function openChatWith(
  page: Page,
  { username, displayName }: { username: string; displayName: string },
) {
  await page.getByPlaceholder('Поиск чатов').fill(`@${username}`);
  await page.getByRole('button', { name: `${displayName} (@${username})`, exact: true }).click();
}

test('a parent registers a child, who can write to a stranger only while the parent approves', async ({
  browser,
  baseURL,
}) => {
  const [parent, stranger] = await Promise.all([
    createUser(baseURL, { displayName: 'Марина Ветрова' }),
    createUser(baseURL, { displayName: 'Гоша Ларин' }),
  ]);
  const marina = await openWindow(browser, WIDE);
  await signIn(marina, parent.email, parent.password);
  await marina.goto('/profile/parental');
  await expect(marina.getByText('Детей пока нет')).toBeVisible();
  await marina.getByText('Добавить ребёнка').click();

  const uniqueNumber = String(Date.now());
  const email = `liza-${uniqueNumber}@example.com`;
  await marina.getByPlaceholder('Email ребёнка').fill(email);
  await marina.getByRole('button', { name: 'Отправить код' }).click();
  const codeField = marina.getByPlaceholder('Код из письма (6 цифр)');
  await expect(codeField).toBeVisible();
  await codeField.fill(await getMailedCode(baseURL, email));
  await marina.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(marina.getByText('Почта подтверждена.')).toBeVisible();
  const phone = `79${uniqueNumber.slice(-9)}`;
  await marina.getByPlaceholder('Телефон ребёнка').pressSequentially(phone);
  await marina.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(marina.getByText('Ждём ваш звонок…')).toBeVisible();
  await simulateCallFrom(baseURL, phone);
  await expect(marina.getByText('Номер подтверждён')).toBeVisible();
  await marina.getByPlaceholder('Никнейм (уникальный)').fill(`liza_${uniqueNumber}`);
  await marina.getByPlaceholder('Имя').fill('Лиза');
  await marina.getByPlaceholder(/Дата рождения/).pressSequentially('01042014');
  await dropResponse(marina, '**/parental/children/register');
  await marina.getByRole('button', { name: 'Зарегистрировать' }).click();
  await expect(marina.getByText('Новых запросов нет')).toBeVisible();

  const liza = await openWindow(browser, { hasTouch: true });
  await signIn(liza, email, await getMailedPassword(baseURL, email));
  await openChatWith(liza, stranger);
  await expect(liza.getByText(/Родителю отправлен запрос/)).toBeVisible();
  await liza.goto('/profile/privacy');
  await liza.getByRole('button', { name: /^Сообщения/ }).tap();
  await expect(liza.getByText('Эту настройку определяет родительский контроль')).toBeVisible();

  await marina.goto('/chats');
  await chatRow(marina, 'Уведомления').first().click();
  await marina.getByRole('button', { name: 'Одобрить' }).click();
  await expect(marina.getByText('Одобрено')).toBeVisible();
  await marina.getByRole('button', { name: 'Закрыть чат' }).click();
  await chatRow(marina, 'Уведомления').first().click();
  await expect(marina.getByText('Одобрено')).toBeVisible();

  await liza.goto('/chats');
  await openChatWith(liza, stranger);
  await composer(liza).fill('Привет, это Лиза');
  await liza.getByRole('button', { name: 'Отправить', exact: true }).tap();
  const gosha = await openWindow(browser);
  await signIn(gosha, stranger.email, stranger.password);
  await chatRow(gosha, 'Лиза').click();
  await expect(gosha.getByRole('log').getByText('Привет, это Лиза')).toBeVisible();

  // As little space as large text leaves on a phone.
  await marina.setViewportSize({ width: 280, height: 640 });
  await marina.goto('/profile/parental');
  await marina.getByRole('button', { name: /Лиза/ }).click();
  const title = marina.getByText('Кто может писать', { exact: true });
  expect((await title.boundingBox())!.height).toBeLessThan(60); // three lines at most: no word is broken
  await marina.getByRole('button', { name: 'Отозвать' }).click();
  await expect(marina.getByText('Одобренные')).toHaveCount(0);
  await send(gosha, 'Ты где?');
  await expect(gosha.getByText(/ограничил круг лиц/)).toBeVisible();
});
