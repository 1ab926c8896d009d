import { randomBytes } from 'node:crypto';
import { type Browser, expect, type Page } from '@playwright/test';
import { groupStub, topicStub } from '../../server/demo/stub-text.ts';
import { act, newPerson } from './control.ts';
import { chatRow, composer, dropResponse, send, signIn, WIDE } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test.use({ actionTimeout: 5000 });

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true };

/** Signs in as a new user who has no contacts. */
async function join(browser: Browser, displayName: string, look: object) {
  const { baseURL } = test.info().project.use;
  const [person, page] = await Promise.all([newPerson(baseURL, { displayName }), openWindow(browser, look)]);
  await signIn(page, person.email, person.password);
  return { ...person, page };
}

const openAnna = (browser: Browser) => join(browser, 'Анна Белова', WIDE);
const openVera = (browser: Browser) => join(browser, `Вера ${randomBytes(4).toString('hex')}`, PHONE);

/** Anna on a desktop, Boris and Vera on phones. */
const openThree = (browser: Browser) =>
  Promise.all([openAnna(browser), join(browser, 'Борис Рудин', PHONE), openVera(browser)]);

test('a group is created only once on a broken connection, users found by name can join, and a deleted photo disappears for everyone', async ({
  browser,
}) => {
  const [{ page: atDesk }, boris, vera] = await openThree(browser);
  await atDesk.goto('/chats/new-group');
  await atDesk.getByPlaceholder('Название группы').fill('Поход');
  await atDesk.getByPlaceholder(/Найти участников/).fill(boris.username);
  await atDesk.getByRole('button', { name: /Борис Рудин/ }).click();
  await atDesk.keyboard.press('Escape'); // by mistake
  await atDesk.getByRole('button', { name: 'Отмена' }).click();
  const create = atDesk.getByRole('button', { name: 'Создать группу' });
  await dropResponse(atDesk, '**/conversations/group?*', 2);
  await create.click();
  await expect(atDesk.getByText(/Проблема с сетью/)).toBeVisible();
  await create.click();
  await expect(composer(atDesk)).toBeVisible();
  for (const page of [atDesk, boris.page]) {
    await expect(chatRow(page, 'Поход')).toHaveCount(1);
    await expect(chatRow(page, 'Группа')).toHaveCount(0);
  }

  await atDesk
    .getByRole('button', { name: /Поход.*2 участника/ })
    .last()
    .click();
  await atDesk.getByRole('button', { name: 'Ещё', exact: true }).click();
  await atDesk.getByRole('menuitem', { name: 'Пригласить' }).click();
  await expect(atDesk.getByText('Введите email или username, чтобы найти пользователя')).toBeVisible();
  await atDesk.getByPlaceholder('Имя, username или телефон').fill(vera.displayName.split(' ')[1]!);
  await expect(atDesk.getByText('Глобальный поиск')).toBeVisible();
  await atDesk
    .getByRole('button', { name: new RegExp(vera.displayName) })
    .first()
    .click();
  await chatRow(vera.page, 'Поход').tap();
  await atDesk.goBack();
  await expect(atDesk.getByText('Участники 3')).toBeVisible();
  await atDesk.goBack();

  await dropPhotos(composer(atDesk), 3);
  await atDesk.getByRole('button', { name: 'Отправить', exact: true }).click();
  const photos = (page: Page) => page.getByRole('log').getByRole('button', { name: /^Фото( \d+)?$/ });
  await expect(photos(vera.page)).toHaveCount(3);
  await atDesk
    .getByRole('button', { name: /Поход.*3 участника/ })
    .last()
    .click();
  await atDesk.getByRole('tab', { name: 'Медиа' }).click();
  const page = atDesk.getByRole('dialog', { name: 'Информация о группе' });
  const shared = page.getByRole('button', { name: 'Фото', exact: true });
  await expect(shared).toHaveCount(3);
  await shared.last().click({ button: 'right' });
  await atDesk.getByRole('menuitem', { name: 'Удалить' }).click();
  const question = atDesk.getByRole('dialog', { name: 'Удалить фото?' });
  await question.getByRole('button', { name: 'Удалить' }).click();
  await expect(shared).toHaveCount(2);
  await expect(photos(vera.page)).toHaveCount(2);
  await expect(photos(atDesk)).toHaveCount(2);
});

test('members of a channel can write only while they are admins; the draft of a deleted topic moves to General', async ({
  browser,
  baseURL,
}) => {
  const [anna, boris, vera] = await openThree(browser);
  const atDesk = anna.page;
  const ask = <Answer>(method: string, path: string, body?: object) =>
    act<Answer>(baseURL, anna.username, method, `/conversations/${path}`, body);
  const open = async (title: string, wishes: object, settings: object) => {
    const body = { memberIds: [boris.userId, vera.userId], ...wishes };
    const { conversation } = await ask<{ conversation: { id: string } }>('POST', 'group', body);
    const { id } = conversation;
    const titleCiphertext = groupStub(id, 1, title);
    await ask('PATCH', `${id}/metadata`, { titleCiphertext, metadataCryptoFormat: 'STUB_V1', ...settings });
    return id;
  };
  const channelUsername = `bridges_${anna.userId.slice(0, 8)}`;
  const channelId = await open('Мосты', { isChannel: true, channelUsername }, {});
  await atDesk.goto(`/group/details?chatId=${channelId}&view=admins`);
  const leaders = atDesk.getByRole('dialog');
  await expect(leaders.getByText(/Анна Белова/)).toBeVisible();
  await chatRow(boris.page, 'Мосты').tap();
  await expect(boris.page.getByRole('button', { name: 'Меню чата' })).toBeVisible();
  for (const [role, count] of [
    ['ADMIN', 1],
    ['MEMBER', 0],
  ] as const) {
    await ask('PATCH', `${channelId}/members/${boris.userId}/role`, { role });
    await expect(composer(boris.page)).toHaveCount(count);
    await expect(leaders.getByRole('button', { name: /Борис Рудин/ })).toHaveCount(count);
  }

  const groupId = await open('Поход', {}, { topicsEnabled: true });
  const { topic } = await ask<{ topic: { id: string } }>('POST', `${groupId}/topics`, {
    titleCiphertext: topicStub(groupId, 'Еда'),
  });
  await chatRow(vera.page, 'Поход').tap();
  await vera.page.getByRole('tab', { name: 'Еда' }).tap();
  await vera.page.getByRole('textbox', { name: 'Написать в Еда' }).pressSequentially('Берём гречку');
  await ask('DELETE', `${groupId}/topics/${topic.id}`);
  await expect(vera.page.getByRole('textbox', { name: 'Написать в General' })).toHaveText('Берём гречку');
  await ask('POST', `${groupId}/topics`, { titleCiphertext: topicStub(groupId, 'Маршрут') });
  await vera.page.getByRole('tab', { name: 'Маршрут' }).tap();
  await vera.page.getByRole('textbox', { name: 'Написать в Маршрут' }).pressSequentially('А мост?');
  const titleCiphertext = groupStub(groupId, 2, 'Поход');
  await ask('PATCH', `${groupId}/metadata`, { titleCiphertext, topicsEnabled: false });
  await expect(composer(vera.page)).toHaveText(/Берём гречку\s*А мост\?/);

  const { users } = await act<{ users: { id: string }[] }>(
    baseURL,
    anna.username,
    'GET',
    '/users/search?username=door_keeper_bot',
  );
  await ask('POST', `${groupId}/members`, { userId: users[0]!.id });
  await atDesk.goto(`/group/details?chatId=${groupId}`);
  await expect(atDesk.getByText('Видит все сообщения группы')).toBeVisible();
});

test('a private group that is made public is found by its name, also without "ё", and admits a user who asked to join', async ({
  browser,
  baseURL,
}) => {
  const [{ page: atDesk, ...anna }, vera] = await Promise.all([openAnna(browser), openVera(browser)]);
  const title = `Полёт ${anna.userId.slice(0, 8)}`;
  await atDesk.goto('/chats/new-group');
  await atDesk.getByPlaceholder('Название группы').fill(title);
  await atDesk.getByRole('button', { name: 'Создать группу' }).click();
  await expect(composer(atDesk)).toBeVisible();
  await send(atDesk, 'Летим?'); // from now on the group has a key
  const chatId = (await chatRow(atDesk, title).getAttribute('id'))!.replace('chat-row-', '');
  await atDesk.goto(`/group/edit?chatId=${chatId}`);
  await atDesk.getByRole('switch', { name: 'Открытая группа' }).click();
  await expect(atDesk.getByRole('switch', { name: 'Открытая группа' })).toBeChecked();
  const path = `/conversations/${chatId}`;
  type Group = { conversation: Record<'titleCiphertext' | 'metadataCryptoFormat', string> };
  const { titleCiphertext, metadataCryptoFormat } = (await act<Group>(baseURL, anna.username, 'GET', path))
    .conversation;
  const asked = { titleCiphertext, metadataCryptoFormat, joinRequestsEnabled: true };
  await act(baseURL, anna.username, 'PATCH', `${path}/metadata`, asked);

  await vera.page.reload();
  await vera.page.getByPlaceholder('Поиск чатов').fill(title.toLowerCase().replace('ё', 'е'));
  await expect(vera.page.getByRole('button', { name: 'Вступить' })).toBeVisible();
  await expect(vera.page.getByText('Глобальный поиск')).toBeHidden(); // groups move up if no other users are found
  await dropResponse(vera.page, '**/join');
  await vera.page.getByRole('button', { name: 'Вступить' }).tap();
  await expect(vera.page.getByText(/Заявка отправлена/)).toBeVisible();
  await atDesk.goto(`/group/details?chatId=${chatId}`);
  await atDesk.getByRole('button', { name: /Заявки на вступление/ }).click();
  await expect(atDesk.getByText(vera.displayName)).toBeVisible();
  await atDesk.getByRole('button', { name: 'Принять', exact: true }).click();
  await expect(atDesk.getByText('Новых заявок нет')).toBeVisible();
  await vera.page.reload();
  await expect(chatRow(vera.page, title)).toBeVisible();
});
