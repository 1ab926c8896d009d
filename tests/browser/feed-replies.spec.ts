import { expect } from '@playwright/test';
import { groupStub, topicStub } from '../../server/demo/stub-text.ts';
import { callApiAs, sendMessagesAs } from './control.ts';
import { createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('replying to a post opens the chat with its author, quotes the post, and leads back to the feed', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await callApiAs(baseURL, marina.username, 'POST', `/contacts/${igor.userId}`);
  const [writer, reader] = await Promise.all([openWindow(browser), openWindow(browser, WIDE)]);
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

test('a reply to a group message in the feed goes to the topic of that message', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const callApi = <Result>(method: string, path: string, body: object) =>
    callApiAs<Result>(baseURL, marina.username, method, `/conversations/${path}`, body);
  const { conversation } = await callApi<{ conversation: { id: string } }>('POST', 'group', {
    memberIds: [igor.userId],
  });
  const groupId = conversation.id;
  await callApi('PATCH', `${groupId}/metadata`, {
    titleCiphertext: groupStub(groupId, 1, 'Поход'),
    metadataCryptoFormat: 'STUB_V1',
    topicsEnabled: true,
  });
  const { topic } = await callApi<{ topic: { id: string } }>('POST', `${groupId}/topics`, {
    titleCiphertext: topicStub(groupId, 'Маршрут'),
  });
  const questionId = await sendMessagesAs(baseURL, marina.username, groupId, ['Кто знает мост?'], {
    threadId: topic.id,
  });
  await callApi('PUT', `${groupId}/messages/${questionId}/feed`, {});

  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, igor.email, igor.password);
  await page.getByRole('tab', { name: 'Лента' }).tap();
  const card = page.getByRole('article').filter({ hasText: 'Кто знает мост?' });
  await card.getByRole('button', { name: 'Ответить' }).tap();
  await page.getByRole('textbox', { name: 'Сообщение' }).fill('Я знаю');
  await page.getByRole('button', { name: 'Отправить', exact: true }).tap();
  await expect(page.getByRole('textbox', { name: 'Написать в Маршрут' })).toBeVisible();
  await expect(page.getByRole('log').getByText('Я знаю')).toBeVisible();
});
