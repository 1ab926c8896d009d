import { randomBytes } from 'node:crypto';
import { type Browser, expect, type Page } from '@playwright/test';
import { groupStub, topicStub } from '../../server/demo/stub-text.ts';
import { callApiAs, createUser } from './control.ts';
import { chatRow, composer, dropResponse, send, signIn, WIDE } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test.use({ actionTimeout: 5000 });

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true };

/** Signs in as a new user who has no contacts. */
async function openNewUser(browser: Browser, displayName: string, options: object) {
  const { baseURL } = test.info().project.use;
  const [person, page] = await Promise.all([
    createUser(baseURL, { displayName }),
    openWindow(browser, options),
  ]);
  await signIn(page, person.email, person.password);
  return { ...person, page };
}

const openAnna = (browser: Browser) => openNewUser(browser, 'Анна Белова', WIDE);
const openVera = (browser: Browser) => openNewUser(browser, `Вера ${randomBytes(4).toString('hex')}`, PHONE);

/** Signs in Anna on a desktop, and Boris and Vera on phones. */
const openThree = (browser: Browser) =>
  Promise.all([openAnna(browser), openNewUser(browser, 'Борис Рудин', PHONE), openVera(browser)]);

test('a group is created only once on a broken connection, users found by name can join, and a deleted photo disappears for everyone', async ({
  browser,
}) => {
  const [{ page: desktopPage }, boris, vera] = await openThree(browser);
  await desktopPage.goto('/chats/new-group');
  await desktopPage.getByPlaceholder('Название группы').fill('Поход');
  await desktopPage.getByPlaceholder(/Найти участников/).fill(boris.username);
  await desktopPage.getByRole('button', { name: /Борис Рудин/ }).click();
  await desktopPage.keyboard.press('Escape'); // by mistake
  await desktopPage.getByRole('button', { name: 'Отмена' }).click();
  const createButton = desktopPage.getByRole('button', { name: 'Создать группу' });
  await dropResponse(desktopPage, '**/conversations/group?*', 2);
  await createButton.click();
  await expect(desktopPage.getByText(/Проблема с сетью/)).toBeVisible();
  await createButton.click();
  await expect(composer(desktopPage)).toBeVisible();
  for (const page of [desktopPage, boris.page]) {
    await expect(chatRow(page, 'Поход')).toHaveCount(1);
    await expect(chatRow(page, 'Группа')).toHaveCount(0);
  }

  await desktopPage
    .getByRole('button', { name: /Поход.*2 участника/ })
    .last()
    .click();
  await desktopPage.getByRole('button', { name: 'Ещё', exact: true }).click();
  await desktopPage.getByRole('menuitem', { name: 'Пригласить' }).click();
  await expect(desktopPage.getByText('Введите email или username, чтобы найти пользователя')).toBeVisible();
  await desktopPage.getByPlaceholder('Имя, username или телефон').fill(vera.displayName.split(' ')[1]!);
  await expect(desktopPage.getByText('Глобальный поиск')).toBeVisible();
  await desktopPage
    .getByRole('button', { name: new RegExp(vera.displayName) })
    .first()
    .click();
  await expect(desktopPage.getByText('Введите email или username, чтобы найти пользователя')).toBeVisible();
  await chatRow(vera.page, 'Поход').tap();
  await desktopPage.goBack();
  await expect(desktopPage.getByText('Участники 3')).toBeVisible();
  await desktopPage.goBack();

  await dropPhotos(composer(desktopPage), 3);
  await desktopPage.getByRole('button', { name: 'Отправить', exact: true }).click();
  const photos = (page: Page) => page.getByRole('log').getByRole('button', { name: /^Фото( \d+)?$/ });
  await expect(photos(vera.page)).toHaveCount(3);
  await desktopPage
    .getByRole('button', { name: /Поход.*3 участника/ })
    .last()
    .click();
  await desktopPage.getByRole('tab', { name: 'Медиа' }).click();
  const groupInfo = desktopPage.getByRole('dialog', { name: 'Информация о группе' });
  const sharedPhotos = groupInfo.getByRole('button', { name: 'Фото', exact: true });
  await expect(sharedPhotos).toHaveCount(3);
  await sharedPhotos.last().click({ button: 'right' });
  await desktopPage.getByRole('menuitem', { name: 'Удалить' }).click();
  const deletePrompt = desktopPage.getByRole('dialog', { name: 'Удалить фото?' });
  await deletePrompt.getByRole('button', { name: 'Удалить' }).click();
  await expect(sharedPhotos).toHaveCount(2);
  await expect(photos(vera.page)).toHaveCount(2);
  await expect(photos(desktopPage)).toHaveCount(2);
});

test('members of a channel can write only while they are admins; the draft of a deleted topic moves to General', async ({
  browser,
  baseURL,
}) => {
  const [anna, boris, vera] = await openThree(browser);
  const desktopPage = anna.page;
  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(baseURL, anna.username, method, `/conversations/${path}`, body);
  const createConversation = async (title: string, options: object, settings: object) => {
    const body = { memberIds: [boris.userId, vera.userId], ...options };
    const { conversation } = await callApi<{ conversation: { id: string } }>('POST', 'group', body);
    const { id } = conversation;
    const titleCiphertext = groupStub(id, 1, title);
    await callApi('PATCH', `${id}/metadata`, {
      titleCiphertext,
      metadataCryptoFormat: 'STUB_V1',
      ...settings,
    });
    return id;
  };
  const channelUsername = `bridges_${anna.userId.slice(0, 8)}`;
  const channelId = await createConversation('Мосты', { isChannel: true, channelUsername }, {});
  await desktopPage.goto(`/group/details?chatId=${channelId}&view=admins`);
  const adminList = desktopPage.getByRole('dialog');
  await expect(adminList.getByText(/Анна Белова/)).toBeVisible();
  await chatRow(boris.page, 'Мосты').tap();
  await expect(boris.page.getByRole('button', { name: 'Меню чата' })).toBeVisible();
  for (const [role, count] of [
    ['ADMIN', 1],
    ['MEMBER', 0],
  ] as const) {
    await callApi('PATCH', `${channelId}/members/${boris.userId}/role`, { role });
    await expect(composer(boris.page)).toHaveCount(count);
    await expect(adminList.getByRole('button', { name: /Борис Рудин/ })).toHaveCount(count);
  }

  const groupId = await createConversation('Поход', {}, { topicsEnabled: true });
  const { topic } = await callApi<{ topic: { id: string } }>('POST', `${groupId}/topics`, {
    titleCiphertext: topicStub(groupId, 'Еда'),
  });
  await chatRow(vera.page, 'Поход').tap();
  await vera.page.getByRole('tab', { name: 'Еда' }).tap();
  await vera.page.getByRole('textbox', { name: 'Написать в Еда' }).pressSequentially('Берём гречку');
  await callApi('DELETE', `${groupId}/topics/${topic.id}`);
  const generalComposer = vera.page.getByRole('textbox', { name: 'Написать в General' });
  await expect(generalComposer).toHaveText('Берём гречку');
  // The new topic takes the place of the deleted one. Without this tap, the next one would be a double tap.
  await generalComposer.tap();
  await callApi('POST', `${groupId}/topics`, { titleCiphertext: topicStub(groupId, 'Маршрут') });
  await vera.page.getByRole('tab', { name: 'Маршрут' }).tap();
  await vera.page.getByRole('textbox', { name: 'Написать в Маршрут' }).pressSequentially('А мост?');
  const titleCiphertext = groupStub(groupId, 2, 'Поход');
  await callApi('PATCH', `${groupId}/metadata`, { titleCiphertext, topicsEnabled: false });
  await expect(composer(vera.page)).toHaveText(/Берём гречку\s*А мост\?/);

  const { users } = await callApiAs<{ users: { id: string }[] }>(
    baseURL,
    anna.username,
    'GET',
    '/users/search?username=door_keeper_bot',
  );
  await callApi('POST', `${groupId}/members`, { userId: users[0]!.id });
  await desktopPage.goto(`/group/details?chatId=${groupId}`);
  await expect(desktopPage.getByText('Видит все сообщения группы')).toBeVisible();
});

test('a private group that is made public is found by its name, also without "ё", and admits a user who asked to join', async ({
  browser,
  baseURL,
}) => {
  const [{ page: desktopPage, ...anna }, vera] = await Promise.all([openAnna(browser), openVera(browser)]);
  const title = `Полёт ${anna.userId.slice(0, 8)}`;
  await desktopPage.goto('/chats/new-group');
  await desktopPage.getByPlaceholder('Название группы').fill(title);
  await desktopPage.getByRole('button', { name: 'Создать группу' }).click();
  await expect(composer(desktopPage)).toBeVisible();
  await send(desktopPage, 'Летим?'); // from now on the group has a key
  const chatId = (await chatRow(desktopPage, title).getAttribute('id'))!.replace('chat-row-', '');
  await desktopPage.goto(`/group/edit?chatId=${chatId}`);
  await desktopPage.getByRole('switch', { name: 'Открытая группа' }).click();
  await expect(desktopPage.getByRole('switch', { name: 'Открытая группа' })).toBeChecked();
  const path = `/conversations/${chatId}`;
  type Group = { conversation: Record<'titleCiphertext' | 'metadataCryptoFormat', string> };
  const { conversation } = await callApiAs<Group>(baseURL, anna.username, 'GET', path);
  const { titleCiphertext, metadataCryptoFormat } = conversation;
  const metadata = { titleCiphertext, metadataCryptoFormat, joinRequestsEnabled: true };
  await callApiAs(baseURL, anna.username, 'PATCH', `${path}/metadata`, metadata);

  await vera.page.reload();
  await vera.page.getByPlaceholder('Поиск чатов').fill(title.toLowerCase().replace('ё', 'е'));
  await expect(vera.page.getByRole('button', { name: 'Вступить' })).toBeVisible();
  // The heading for other users disappears if there are none, and the groups move up.
  await expect(vera.page.getByText('Глобальный поиск')).toBeHidden();
  await dropResponse(vera.page, '**/join');
  await vera.page.getByRole('button', { name: 'Вступить' }).tap();
  await expect(vera.page.getByText(/Заявка отправлена/)).toBeVisible();
  await desktopPage.goto(`/group/details?chatId=${chatId}`);
  await desktopPage.getByRole('button', { name: /Заявки на вступление/ }).click();
  await expect(desktopPage.getByText(vera.displayName)).toBeVisible();
  await desktopPage.getByRole('button', { name: 'Принять', exact: true }).click();
  await expect(desktopPage.getByText('Новых заявок нет')).toBeVisible();
  await vera.page.reload();
  await expect(chatRow(vera.page, title)).toBeVisible();
});
