import { expect } from '@playwright/test';
import { groupStub, topicStub } from '../../server/demo/stub-text.ts';
import { act, say } from './control.ts';
import { chatRow, newFriends, openFriends, signIn } from './people.ts';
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

  await igor.goto(`/group/edit?chatId=${chatId}`);
  await igor.getByRole('switch', { name: 'Темы' }).click();
  await expect(igor.getByText('Расположение тем', { exact: true })).toBeVisible();
  await igor.getByRole('button', { name: 'Назад' }).last().click();
  await expect(igor.getByText('Расположение тем', { exact: true })).toHaveCount(0);
  await marina.goto(`/chats/${chatId}`);
  await expect(marina.getByRole('tab', { name: /General/ })).toBeVisible();
  await igor.goto(`/group/topic-edit?chatId=${chatId}`);
  await igor.getByRole('textbox', { name: 'Название темы' }).fill('Палатки');
  await igor.getByRole('button', { name: 'Создать', exact: true }).click();
  await marina.getByRole('tab', { name: /Палатки/ }).tap();
  await expect(marina.getByRole('textbox', { name: 'Написать в Палатки' })).toBeVisible();
});

test('a quote leads to another topic; back lies the list, where that one is read and keeps its draft', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await newFriends(baseURL);
  const ask = <Answer>(method: string, path: string, body: object) =>
    act<Answer>(baseURL, igor.username, method, `/conversations/${path}`, body);
  const { conversation } = await ask<{ conversation: { id: string } }>('POST', 'group', {
    memberIds: [marina.userId],
  });
  const { id } = conversation;
  const change = (settings: object) => ask('PATCH', `${id}/metadata`, settings);
  await change({
    titleCiphertext: groupStub(id, 1, 'Поход'),
    metadataCryptoFormat: 'STUB_V1',
    topicsEnabled: true,
  });
  const makeTopic = async (title: string) => {
    const path = `${id}/topics`;
    const { topic } = await ask<{ topic: { id: string } }>('POST', path, {
      titleCiphertext: topicStub(id, title),
    });
    return topic.id;
  };
  const [food, route] = [await makeTopic('Еда'), await makeTopic('Маршрут')];
  const quoted = await say(baseURL, igor.username, id, ['Идём вдоль берега'], { threadId: route });
  await say(baseURL, igor.username, id, ['Берём гречку'], { threadId: food, replyToMessageId: quoted });

  const page = await browser.newPage({ hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').tap();
  await expect(page.getByRole('tab', { name: 'Еда' })).toBeVisible();
  await change({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  const topic = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });
  await topic('Еда').tap();
  await page.getByRole('log').getByText('Идём вдоль берега').tap();
  await page.getByRole('textbox', { name: 'Написать в Маршрут' }).pressSequentially('А мост?');
  const goBack = () => page.getByRole('button', { name: 'Назад' }).last().tap();
  await goBack();
  await expect(topic('Маршрут')).toHaveText(/берега$/); // and no count
  await topic('Еда').tap();
  await expect(page.getByRole('textbox', { name: 'Написать в Еда' })).toHaveText('');
  await goBack();
  await topic('Маршрут').tap();
  await expect(page.getByRole('textbox', { name: 'Написать в Маршрут' })).toHaveText('А мост?');

  await goBack();
  await page.getByRole('button', { name: 'Меню чата' }).tap();
  await page.getByText('Поиск', { exact: true }).last().tap();
  await page.getByPlaceholder('Поиск по чату').fill('гречку');
  await expect(page.getByRole('log').getByText('Берём гречку')).toBeInViewport();
});
