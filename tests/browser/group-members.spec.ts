import { expect } from '@playwright/test';
import { LEGACY_SPACE_ID } from '../../src/model/types/spaces.ts';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, createGroup, openFriends, signIn } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('an open group shows its new name, and closes for a member who is removed from it', async ({
  browser,
}) => {
  const { igor, marina, friends } = await openFriends(browser);
  await igor.goto('/chats/new-group');
  await igor.getByPlaceholder('Название группы').fill('Поход');
  await igor.getByPlaceholder(/Найти участников/).fill(friends.marina.username);
  const form = igor.getByRole('dialog'); // her chat is also in the list below
  await form.getByRole('button', { name: /Марина Ветрова/ }).click();
  await form.getByRole('button', { name: 'Создать группу' }).click();
  const chatId = (await chatRow(igor, 'Поход').getAttribute('id'))!.replace('chat-row-', '');
  await marina.goto(`/chats/${chatId}`);
  await expect(marina.getByRole('button', { name: /Поход/ })).toBeVisible();

  await igor
    .getByRole('button', { name: /Поход.*2 участника/ })
    .last()
    .click();
  await igor.getByRole('button', { name: 'Изменить' }).click();
  await igor.getByPlaceholder('Название группы').fill('Горы');
  // Goes back before the response arrives, which must not navigate back a second time.
  await igor.route(`**/conversations/${chatId}/metadata?*`, async (route) => {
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

test('going back skips a group that the user was removed from, unless they were added again', async ({
  page,
  baseURL,
}) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  await sendMessagesAs(baseURL, igor.username, groupId, ['Кто берёт палатку?']);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Группа').click();
  const removeWhileInOtherChat = async () => {
    await expect(page.getByRole('log').getByText('Игорь Соколов')).toBeVisible();
    await page.waitForTimeout(1000); // right after a chat was opened, another click is ignored as accidental
    await page.getByRole('log').getByText('Игорь Соколов').click();
    await expect(page.getByRole('log').getByText('Привет!')).toBeVisible();
    await callApiAs(baseURL, igor.username, 'DELETE', `/conversations/${groupId}/members/${marina.userId}`);
    await expect(chatRow(page, 'Группа')).toHaveCount(0);
  };
  await removeWhileInOtherChat();
  const membership = { userId: marina.userId };
  await callApiAs(baseURL, igor.username, 'POST', `/conversations/${groupId}/members`, membership);
  await expect(chatRow(page, 'Группа')).toHaveCount(1);
  await page.goBack();
  await sendMessagesAs(baseURL, igor.username, groupId, ['А котелок?']);
  await expect(page.getByRole('log').getByText('А котелок?')).toBeVisible();
  await expect(page.getByRole('log')).toHaveCount(1);

  await removeWhileInOtherChat();
  await page.goBack();
  await expect(page).toHaveURL(/\/chats$/);

  await callApiAs(baseURL, igor.username, 'POST', `/conversations/${groupId}/members`, membership);
  await sendMessagesAs(baseURL, igor.username, groupId, ['Выходим в семь']);
  await chatRow(page, 'Группа').click();
  await removeWhileInOtherChat();
  await page.context().setOffline(true);
  await page.goBack();
  await expect(page.getByRole('log').getByText('Привет!')).toHaveCount(0); // the other chat has slid out
  await expect(page).toHaveURL(new RegExp(groupId));
  await page.context().setOffline(false);
  await expect(page).toHaveURL(/\/chats$/);
});

test('an archived group shows its members and its mute setting, and new messages appear in the archive immediately', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  await sendMessagesAs(baseURL, igor.username, groupId, ['Идём вдоль берега']);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'вдоль берега').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Архивировать чат' }).click();
  await page.getByRole('button', { name: /Архивированные чаты/ }).tap();
  await expect(chatRow(page, 'вдоль берега').getByLabel('Без звука')).toBeVisible();
  await sendMessagesAs(baseURL, igor.username, groupId, ['А мост?']);
  await chatRow(page, 'А мост?').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Уведомления' }).click();
  await page.getByRole('menuitem', { name: 'Включить уведомления' }).click();
  await expect(chatRow(page, 'А мост?').getByLabel('Без звука')).toHaveCount(0);

  await page.goto(`/group/details?chatId=${groupId}`);
  await expect(page.getByRole('button', { name: /Игорь Соколов/ })).toBeVisible();
  await expect(page.getByRole('tab', { name: 'Медиа' })).toBeVisible();
  await page.getByRole('button', { name: 'Звук', exact: true }).tap();
  await page.getByRole('menuitem', { name: 'Выключить уведомления' }).tap();
  await page.getByRole('button', { name: 'Звук', exact: true }).tap();
  await expect(page.getByRole('menuitem', { name: 'Включить уведомления' })).toBeVisible();
});

test('the owner of a group cannot leave it from any screen, but can delete it; members can leave', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, friends } = await openFriends(browser);
  const group = { memberIds: [friends.marina.userId] };
  await callApiAs(baseURL, friends.igor.username, 'POST', '/conversations/group', group);
  const ownerNotice = igor.getByText(/^Сначала назначьте администратора — он станет/);
  const confirmLeaving = () => igor.getByRole('button', { name: 'Выйти', exact: true }).click();
  await chatRow(igor, 'Группа').click();
  await igor.getByRole('button', { name: 'Меню чата' }).click();
  await igor.getByRole('menuitem', { name: 'Выйти из группы' }).click();
  await confirmLeaving();
  await expect(ownerNotice).toBeVisible();
  await igor.getByRole('button', { name: 'ОК', exact: true }).click();
  await igor
    .getByRole('button', { name: /Группа.*2 участника/ })
    .last()
    .click();
  await igor.getByRole('button', { name: 'Выход', exact: true }).click();
  await confirmLeaving();
  await expect(ownerNotice).toBeVisible();

  await marina.goto(`/space/groups?spaceId=${LEGACY_SPACE_ID}`);
  const leaveButtons = marina.getByRole('button', { name: 'Покинуть', exact: true });
  await leaveButtons.tap();
  await expect(marina.getByText('Покинуть группу?')).toBeVisible();
  await leaveButtons.last().tap();
  await expect(leaveButtons).toHaveCount(0);

  await igor.getByRole('button', { name: 'Ещё', exact: true }).click();
  await igor.getByRole('menuitem', { name: 'Удалить группу' }).click();
  await igor.getByRole('button', { name: 'Удалить', exact: true }).click();
  await expect(chatRow(igor, 'Группа')).toHaveCount(0);
  await expect(igor.getByText('Выберите чат, чтобы начать переписку')).toBeVisible();
});

test('a bot can be made an administrator of a group or space, with the rights chosen for it', async ({
  page,
  baseURL,
}) => {
  const anna = await createUser(baseURL);
  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(baseURL, anna.username, method, path, body);
  const { users } = await callApi<{ users: { id: string }[] }>('GET', '/users/search?username=echo_demo_bot');
  const { id: spaceId } = await callApi<{ id: string }>('POST', '/spaces', {});
  const group = { spaceId, memberIds: [users[0]!.id] };
  const { conversation } = await callApi<{ conversation: { id: string } }>(
    'POST',
    '/conversations/group',
    group,
  );
  await signIn(page, anna.email, anna.password);
  const clickButton = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click();
  const rightsHeading = page.getByRole('heading', { name: 'Права бота' });
  // The bot requests no rights, so these switches are off at first.
  for (const [path, role, right] of [
    [`/space/details?spaceId=${spaceId}&view=bots`, 'Администратор пространства', 'Группы пространства'],
    [`/group/details?chatId=${conversation.id}`, 'Администратор группы', 'Закрепление сообщений'],
  ] as const) {
    const toggle = page.getByRole('switch', { name: right });
    await page.goto(path);
    await clickButton('Права бота');
    await toggle.click();
    await clickButton(/^(Сохранить|Назначить администратором)$/);
    await expect(rightsHeading).toHaveCount(0);
    await expect(page.getByText(role, { exact: true })).toBeVisible();
    await clickButton('Права бота');
    await expect(toggle).toBeChecked();
  }
  await clickButton('Снять права администратора');
  await expect(page.getByText('Администратор группы', { exact: true })).toHaveCount(0);
});
