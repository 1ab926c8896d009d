import { expect } from '@playwright/test';
import { act } from './control.ts';
import { newFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

test('who answers a post gets its author’s chat with the post quoted, and comes back to the feed', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await newFriends(baseURL);
  await act(baseURL, marina.username, 'POST', `/contacts/${igor.userId}`);
  const [writer, reader] = await Promise.all([browser.newPage(), browser.newPage(WIDE)]);
  await Promise.all([
    signIn(writer, marina.email, marina.password),
    signIn(reader, igor.email, igor.password),
  ]);
  await Promise.all([writer, reader].map((page) => page.getByRole('tab', { name: 'Лента' }).click()));

  await writer.getByRole('button', { name: 'Новая запись в ленту' }).click();
  await writer.getByRole('textbox', { name: 'Что нового?' }).fill('Кто со мной на лёд?');
  await writer.getByRole('button', { name: 'Отправить', exact: true }).click();

  const post = reader.getByText('Кто со мной на лёд?');
  await expect(post).toBeVisible();
  await reader.getByRole('button', { name: 'Ответить' }).first().click();
  await reader.getByRole('textbox', { name: /Ответить/ }).fill('Я!');
  await reader.getByRole('button', { name: 'Отправить', exact: true }).click();
  const chat = reader.getByRole('log', { name: 'Сообщения' });
  await expect(chat.getByText('Я!', { exact: true })).toBeVisible();
  await expect(chat.getByText('Кто со мной на лёд?')).toBeVisible();
  await reader.getByRole('button', { name: 'Закрыть чат' }).click();
  await expect(reader.getByText('Вы ответили')).toBeVisible();

  await writer.getByRole('tab', { name: 'Чаты' }).click();
  await expect(writer.getByText('Я!')).toBeVisible();
});
