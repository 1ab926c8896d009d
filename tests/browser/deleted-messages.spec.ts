import { readFileSync } from 'node:fs';
import { expect } from '@playwright/test';
import { sendEncryptedFileTo } from '../helpers/encrypted-files.ts';
import { callApiAs, sendMessagesAs } from './control.ts';
import { chatRow, createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const PHOTO = readFileSync('server/demo/files/zakat.jpg');
const PHOTO_DESCRIPTION = {
  name: 'Закат.jpg',
  mime: 'image/jpeg',
  kind: 'image',
  width: 1280,
  height: 960,
} as const;

/** Creates a chat in which Marina can send and delete messages: a direct one with Igor, or her own feed. */
async function createMarinasChat(pageUrl: string | undefined, kind: 'chat' | 'feed') {
  const { igor, marina } = await createFriends(pageUrl);
  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(pageUrl, marina.username, method, path, body);
  await callApi('POST', `/contacts/${igor.userId}`);
  const chat = await callApi<{ conversation: { id: string } }>('POST', '/conversations/direct', {
    userId: igor.userId,
  });
  const feed = await callApi<{ conversationId: string }>('POST', '/feed/my', {});
  const chatId = kind === 'chat' ? chat.conversation.id : feed.conversationId;
  const path = `/conversations/${chatId}/messages`;
  const deleteNewestMessage = async () => {
    const { messages } = await callApi<{ messages: { id: string; sequence: string }[] }>('GET', path);
    const [newest] = messages.sort((a, b) => Number(b.sequence) - Number(a.sequence));
    await callApi('DELETE', `${path}/${newest!.id}`);
  };
  return { igor, marina, chatId, deleteNewestMessage };
}

for (const source of ['chat', 'shared media', 'feed']) {
  test(`a deleted photo disappears from the viewer that was opened from the ${source}`, async ({
    browser,
    baseURL,
  }) => {
    const { igor, marina, chatId, deleteNewestMessage } = await createMarinasChat(
      baseURL,
      source === 'feed' ? 'feed' : 'chat',
    );
    await sendEncryptedFileTo(
      baseURL,
      marina.username,
      chatId,
      PHOTO_DESCRIPTION,
      PHOTO.length,
      (start, length) => PHOTO.subarray(start, start + length),
    );
    const page = await openWindow(browser, WIDE);
    await signIn(page, igor.email, igor.password);
    if (source === 'feed') await page.getByRole('tab', { name: 'Лента' }).click();
    else await chatRow(page, 'Марина Ветрова').click();
    const photo = page.getByRole('button', { name: 'Фото', exact: true });
    if (source === 'shared media') {
      await expect(photo).toHaveCount(1);
      await page
        .getByRole('button', { name: /Марина Ветрова/ })
        .last()
        .click();
      await expect(photo).toHaveCount(2);
    }
    await photo.last().click();
    const viewer = page.getByRole('dialog', { name: 'Просмотр фото' });
    await expect(viewer.getByRole('img', { name: 'Фото' })).toBeVisible();
    await deleteNewestMessage();
    await expect(viewer.getByText('Фото удалено')).toBeVisible();
    await expect(viewer.getByRole('img', { name: 'Фото' })).toHaveCount(0);
    await page.keyboard.press('Escape');
    await expect(photo).toHaveCount(0);
  });
}

test('a deleted message disappears from search results and from the reply preview', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, deleteNewestMessage } = await createMarinasChat(baseURL, 'chat');
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Код 1234 #код', 'Код 5678 #код']);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await chatRow(page, 'Марина Ветрова').click();
  const timeline = page.getByRole('log');
  await timeline.getByText('5678').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Ответить' }).click();
  await timeline.getByText('#код').last().click();
  await expect(page.getByText('1 из 2')).toBeVisible();
  await deleteNewestMessage();
  await expect(page.getByText('1 из 1')).toBeVisible();
  await expect(page.getByText('5678')).toHaveCount(0);
  await page.getByRole('button', { name: 'Закрыть поиск' }).click();
  await expect(page.getByRole('button', { name: 'Не отвечать' }).locator('..')).toContainText(
    'Сообщение удалено',
  );
});
