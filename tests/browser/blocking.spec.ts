import { expect } from '@playwright/test';
import { callApiAs } from './control.ts';
import { chatRow, openFriends, send } from './people.ts';
import { test } from './test.ts';

test('a blocked user cannot write to the user who blocked them until they are unblocked', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser, { hasTouch: false });
  await marina
    .getByRole('button', { name: /Игорь Соколов/ })
    .last()
    .click();
  await marina
    .getByRole('button', { name: 'Меню', exact: true })
    .and(marina.locator(':not([inert] *)')) // not in a covered screen
    .last()
    .click();
  await marina.getByText('Заблокировать', { exact: true }).click();
  await marina.getByRole('button', { name: 'Заблокировать', exact: true }).last().click();
  await expect(marina.getByText('Игорь Соколов заблокирован(а)')).toBeVisible();
  await send(igor, 'Ты тут?');
  await expect(igor.getByText(/ограничил круг лиц/)).toBeVisible();

  await marina.goto('/profile/blocked');
  await marina.getByRole('button', { name: 'Разблокировать' }).click();
  await expect(marina.getByText('Список пуст')).toBeVisible();
  await igor.getByText('Повторить').click();
  await marina.goto('/chats');
  await expect(chatRow(marina, 'Ты тут?')).toBeVisible();
});

test('a reported group disappears from the list and from the pane next to it', async ({
  browser,
  baseURL,
}) => {
  const { igor, friends } = await openFriends(browser);
  await callApiAs(baseURL, friends.marina.username, 'POST', '/conversations/group', {
    title: 'Группа',
    memberIds: [friends.igor.userId],
  });
  await chatRow(igor, 'Группа').click();
  await expect(igor.getByRole('heading', { name: 'Группа' })).toBeVisible();
  await igor.getByRole('button', { name: 'Меню чата' }).click();
  await igor.getByText('Пожаловаться').click();
  await igor.getByText('Спам', { exact: true }).click();
  await igor.getByPlaceholder('Что случилось?').fill('Одна реклама');
  await igor.getByRole('button', { name: 'Пожаловаться', exact: true }).click();
  await expect(igor.getByText('Жалоба отправлена, вы вышли из группы')).toBeVisible();
  await expect(chatRow(igor, 'Группа')).toHaveCount(0);
  await expect(igor.getByText('Выберите чат, чтобы начать переписку')).toBeVisible();
});
