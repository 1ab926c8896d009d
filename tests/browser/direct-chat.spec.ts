import { expect } from '@playwright/test';
import { callApiAs, createUser, getMailedCode } from './control.ts';
import { chatRow, composer, openFriends, send, setVisibility, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('two users see each other typing, sending and reading', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser, { hasTouch: false });
  await composer(marina).pressSequentially('Ты на связи?');
  // If typing starts before both are connected, the indicator appears with the next key.
  await expect(async () => {
    await composer(marina).press('?');
    await expect(igor.getByText('печатает').first()).toBeVisible({ timeout: 3000 });
  }).toPass();
  await marina.keyboard.press('Enter');
  const announcement = igor.locator('[aria-live=polite]').getByText('Марина Ветрова: Ты на связи?');
  expect((await announcement.boundingBox())!.height).toBeLessThan(40); // one line
  await expect(igor.getByRole('log').getByText('Ты на связи?')).toBeVisible();

  await send(igor, 'Всегда!');
  await expect(marina.getByRole('log').getByText('Всегда!')).toBeVisible();
  await expect(igor.getByRole('log').getByLabel('Прочитано').last()).toBeVisible();
  await expect(chatRow(igor, 'Марина Ветрова').getByLabel('Прочитано')).toBeVisible();
  // Announcements do not stay on the page: users would find and copy the text of the message twice.
  await expect(igor.getByText('Вы: Всегда!')).toHaveCount(0);
});

test('a chat that is pressed but not opened is not marked as read', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser, { hasTouch: false });
  await marina.goBack();
  const row = chatRow(marina, 'Игорь Соколов');
  await expect(row).toBeVisible();
  await send(igor, 'Ты тут?');
  await expect(row).toContainText('Ты тут?');
  const newestMessage = igor.getByRole('log').locator('[data-index]').last();
  const pressAndLeave = async () => {
    await row.hover();
    await marina.mouse.down();
    await marina.waitForTimeout(200); // the chat is being rendered, out of view
    await marina.mouse.move(200, 700); // off the row
    await marina.mouse.up();
  };
  await pressAndLeave();
  await marina.waitForTimeout(1500); // a read receipt would be sent immediately
  await expect(newestMessage.getByLabel('Отправлено')).toBeVisible();
  await expect(marina).toHaveURL(/chats$/);

  const { x, y } = (await row.boundingBox())!;
  await pressAndLeave();
  await marina.mouse.click(x + 150, y + 30); // a click right after that counts
  await expect(marina.getByRole('log').getByText('Ты тут?')).toBeInViewport();
  await expect(newestMessage.getByLabel('Прочитано')).toBeVisible();
  await send(marina, 'Да!');
  await expect(igor.getByRole('log').getByText('Да!')).toBeVisible();
});

test('messages written offline arrive later, and survive a reload', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser, { hasTouch: false });
  await send(marina, 'До отключения');
  await expect(igor.getByRole('log').getByText('До отключения')).toBeVisible();

  await marina.context().setOffline(true);
  await send(marina, 'Пишу из тоннеля');
  await expect(marina.getByRole('log').getByText('Пишу из тоннеля')).toBeVisible();
  await marina.context().setOffline(false);
  await expect(igor.getByRole('log').getByText('Пишу из тоннеля')).toBeVisible({ timeout: 30_000 });

  await igor.reload();
  await igor.getByRole('button', { name: /Марина Ветрова/ }).click();
  await expect(igor.getByRole('log').getByText('Пишу из тоннеля')).toHaveCount(1);
});

test('users find each other by name and start to chat', async ({ browser, baseURL }) => {
  const people = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const [timur, lena] = await Promise.all([openWindow(browser), openWindow(browser, WIDE)]);
  await Promise.all([
    signIn(timur, people[0].email, people[0].password),
    signIn(lena, people[1].email, people[1].password),
  ]);
  await timur.getByPlaceholder('Поиск чатов').fill(people[1].displayName);
  await timur.getByRole('button', { name: people[1].username }).click();
  await send(timur, 'Привет, это Тимур');
  await lena.getByRole('button', { name: /Привет, это Тимур/ }).click();
  await expect(lena.getByRole('log').getByText('Привет, это Тимур')).toBeVisible();
});

test('a hidden page shows notifications for new messages', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await marina.evaluate(() => {
    const shownNotifications: string[] = [];
    const NotificationMock = class {
      static permission = 'granted';
      constructor(title: string, { body }: { body: string }) {
        shownNotifications.push(`${title}: ${body}`);
      }
      close() {}
    };
    Object.assign(window, { Notification: NotificationMock, shownNotifications });
  });
  // A hidden page reconnects in the background after a few seconds.
  const reconnected = marina.waitForEvent('websocket');
  await setVisibility(marina, 'hidden');
  await reconnected;
  await send(igor, 'Ты где?');
  await expect
    .poll(() =>
      marina.evaluate(() => (window as unknown as { shownNotifications: string[] }).shownNotifications),
    )
    .toEqual(['Игорь Соколов: Ты где?']);
});

test('a chat that one user deletes for both is emptied for the other, who has it open', async ({
  browser,
}) => {
  const { igor, marina } = await openFriends(browser);
  const message = marina.getByRole('log').getByText('Привет!');
  await expect(message).toBeVisible();
  await chatRow(igor, 'Марина Ветрова').click({ button: 'right' });
  await igor.getByRole('menuitem', { name: 'Удалить чат' }).click();
  await igor.getByRole('checkbox').click();
  await igor.getByRole('button', { name: 'Удалить чат' }).click();
  await expect(chatRow(igor, 'Марина Ветрова')).toHaveCount(0);
  await expect(message).toHaveCount(0);
});

test("a user's new name appears in the open chat with them and in the chat list", async ({
  browser,
  baseURL,
}) => {
  const { igor, friends } = await openFriends(browser);
  await callApiAs(baseURL, friends.marina.username, 'PATCH', '/users/me', { displayName: 'Марина Штиль' });
  await expect(igor.getByRole('heading', { name: 'Марина Штиль' })).toBeVisible();
  await expect(chatRow(igor, 'Марина Штиль')).toBeVisible();
});

test('an open chat shows that the other user has deleted their account', async ({ browser, baseURL }) => {
  const { igor, friends } = await openFriends(browser);
  const { email, username } = friends.marina;
  await expect(igor.getByRole('button', { name: 'Позвонить' })).toBeVisible();
  await callApiAs(baseURL, username, 'POST', '/users/me/delete/request');
  const code = await getMailedCode(baseURL, email);
  await callApiAs(baseURL, username, 'POST', '/users/me/delete/confirm', { code });
  await expect(igor.getByRole('heading', { name: 'Удалённый аккаунт' })).toBeVisible();
  await expect(igor.getByText('Аккаунт удалён', { exact: true })).toBeVisible();
  await expect(igor.getByText('Был(а) давно')).toBeVisible();
  await expect(composer(igor)).toHaveCount(0);
  await expect(igor.getByRole('button', { name: 'Позвонить' })).toHaveCount(0);
  await expect(chatRow(igor, 'Удалённый аккаунт')).toBeVisible();
});
