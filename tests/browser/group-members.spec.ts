import { expect } from '@playwright/test';
import { chatRow, composer, openFriends } from './people.ts';
import { test } from './test.ts';

test('an open group takes its new name, and closes for who is removed from it', async ({ browser }) => {
  const { igor, marina, friends } = await openFriends(browser);
  await igor.goto('/chats/new-group');
  await igor.getByPlaceholder('Название группы').fill('Поход');
  await igor.getByPlaceholder(/Найти участников/).fill(friends.marina.username);
  await igor.getByRole('button', { name: /Марина Ветрова/ }).click();
  await igor.getByRole('button', { name: 'Создать группу' }).click();
  const chatId = (await chatRow(igor, 'Поход').getAttribute('id'))!.replace('chat-row-', '');
  await marina.goto(`/chats/${chatId}`);
  await expect(marina.getByRole('button', { name: /Поход/ })).toBeVisible();

  await igor
    .getByRole('button', { name: /Поход.*2 участника/ })
    .last()
    .click();
  await igor.getByRole('button', { name: 'Изменить' }).click();
  await igor.getByPlaceholder('Название группы').fill('Горы');
  // He does not wait for the answer, which must not take him a second page back.
  await igor.route(`**/conversations/${chatId}/metadata`, async (route) => {
    if (route.request().method() === 'PATCH') await igor.goBack();
    await route.continue();
  });
  await igor.getByRole('button', { name: 'Сохранить' }).click();
  await expect(marina.getByRole('button', { name: /Горы/ })).toBeVisible();
  await expect(chatRow(igor, 'Горы')).toBeVisible();

  await igor
    .getByRole('button', { name: /Марина Ветрова.*в сети/ })
    .last()
    .click();
  await igor.getByRole('menuitem', { name: 'Удалить из группы' }).click();
  await igor.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(composer(marina)).toHaveCount(0);
  await expect(chatRow(marina, 'Уведомления')).toBeVisible();
  await expect(chatRow(marina, 'Горы')).toHaveCount(0);
});
