import { expect } from '@playwright/test';
import { chatRow, openFriends } from './people.ts';
import { test } from './test.ts';

test('two quick presses make one group, without who refuses, and its new topic stands on both sides', async ({
  browser,
}) => {
  const { igor, marina, friends } = await openFriends(browser);
  await igor.goto('/chats/new-group');
  await igor.getByPlaceholder('Название группы').fill('Поход');
  const search = igor.getByPlaceholder(/Найти участников/);
  for (const [handle, name] of [
    [friends.marina.username, /Марина Ветрова/],
    ['lena_orlova', /Орлова/],
  ] as const) {
    await search.fill(handle);
    await igor.getByRole('button', { name }).last().click();
    await expect(search).toHaveValue('');
  }
  await igor.getByRole('button', { name: 'Создать группу' }).dblclick();
  await expect(igor.getByText(/Не добавлено: 1/)).toBeVisible();
  const row = chatRow(igor, 'Поход');
  await expect(row).toHaveCount(1);
  const chatId = (await row.getAttribute('id'))!.replace('chat-row-', '');

  await igor.goto(`/group/topics?chatId=${chatId}`);
  await igor.getByRole('switch', { name: 'Включить темы' }).click();
  await expect(igor.getByText('Расположение тем', { exact: true })).toBeVisible();
  await marina.goto(`/chats/${chatId}`);
  await expect(marina.getByRole('tab', { name: /General/ })).toBeVisible();
  await igor.goto(`/group/topic-edit?chatId=${chatId}`);
  await igor.getByRole('textbox', { name: 'Название темы' }).fill('Палатки');
  await igor.getByRole('button', { name: 'Создать', exact: true }).click();
  await marina.getByRole('tab', { name: /Палатки/ }).tap();
  await expect(marina.getByRole('textbox', { name: 'Написать в Палатки' })).toBeVisible();
});
