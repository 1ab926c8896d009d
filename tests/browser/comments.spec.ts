import { expect } from '@playwright/test';
import { groupStub, messageStub } from '../../server/demo/stub-text.ts';
import { callApiAs, sendMessagesAs } from './control.ts';
import { chatRow, composer, createFriends, createGroup, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('comments show edits of their post and close when it is deleted or closed for comments, and an unsent draft can be copied', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  const callApi = (method: string, path: string, body?: object) =>
    callApiAs(baseURL, igor.username, method, `/conversations/${groupId}/${path}`, body);
  await callApi('PATCH', 'metadata', {
    titleCiphertext: groupStub(groupId, 1, 'Поход'),
    metadataCryptoFormat: 'STUB_V1',
    discussionsEnabled: true,
  });
  const postId = await sendMessagesAs(baseURL, igor.username, groupId, ['Встреча в шесть']);
  await callApi('POST', `messages/${postId}/discussion`);

  const page = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await page.context().grantPermissions(['clipboard-write']);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').tap();
  const comments = page.getByText('Начало обсуждения');
  // Right after a chat was opened, another tap is ignored as accidental.
  const openComments = () =>
    expect(async () => {
      const button = page.getByRole('log').getByRole('button', { name: 'Комментарии' });
      if (await button.isVisible()) await button.tap();
      await expect(comments).toBeVisible({ timeout: 2000 });
    }).toPass();
  const closedNotice = page.getByText('Комментарии закрыты');
  await openComments();
  await callApi('PATCH', `messages/${postId}`, { ciphertext: messageStub(groupId, 'Встреча в семь') });
  await expect(page.getByText('Встреча в семь').last()).toBeVisible();

  await composer(page).last().pressSequentially('Я опоз');
  await callApi('DELETE', `messages/${postId}/discussion`);
  await expect(closedNotice).toBeVisible();
  await expect(page.getByText('Я опоз', { exact: true }).last()).toBeVisible();
  await page.getByRole('button', { name: 'Копировать' }).tap();
  await expect(page.getByText('Скопировано')).toBeVisible();
  await expect(comments).toHaveCount(0);

  await callApi('POST', `messages/${postId}/discussion`);
  await openComments();
  await callApi('DELETE', `messages/${postId}`);
  await expect(closedNotice).toBeVisible();
  await expect(comments).toHaveCount(0);
  await expect(composer(page)).toBeVisible();
});

/** Creates a channel whose posts can be commented on. */
async function createChannel(baseURL: string | undefined, posts: string[]) {
  const { igor, marina } = await createFriends(baseURL);
  const callApi = <Result>(method: string, path: string, body: object) =>
    callApiAs<Result>(baseURL, igor.username, method, `/conversations/${path}`, body);
  const { conversation } = await callApi<{ conversation: { id: string } }>('POST', 'group', {
    memberIds: [marina.userId],
    isChannel: true,
    channelUsername: `rivers_${igor.userId.slice(0, 8)}`,
  });
  await callApi('PATCH', `${conversation.id}/metadata`, { discussionsEnabled: true });
  await sendMessagesAs(baseURL, igor.username, conversation.id, posts);
  return { marina };
}

test('scrolling down a channel marks the posts passed as read, but not the ones below', async ({
  browser,
  baseURL,
}) => {
  const posts = Array.from({ length: 60 }, (_, index) => `Река ${index + 1}`);
  const { marina } = await createChannel(baseURL, posts);
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password);
  const chat = chatRow(page, 'Река 60');
  const readUnreadCount = async () =>
    Number(/\d+/.exec((await chat.getByLabel(/^Непрочитанных/).getAttribute('aria-label'))!));
  await chat.click();
  await expect.poll(readUnreadCount).toBeLessThan(60);
  const countBeforeScrolling = await readUnreadCount();
  const timeline = page.getByRole('log');
  await timeline.hover();
  await page.mouse.wheel(0, 2500);
  await expect.poll(readUnreadCount).toBeLessThan(countBeforeScrolling);
  const firstPostBelow = await timeline.evaluate((log) => {
    const { bottom } = log.getBoundingClientRect();
    const rows = [...log.querySelectorAll('[data-entry]')];
    const firstBelow = rows.find((row) => row.getBoundingClientRect().top > bottom);
    return Number(/Река (\d+)/.exec(firstBelow!.textContent)![1]);
  });
  const postsBelow = posts.length - firstPostBelow + 1;
  expect(await readUnreadCount()).toBeGreaterThanOrEqual(postsBelow);

  await timeline.focus();
  const readToEnd = async () => {
    await page.keyboard.press('End'); // the posts on the way grow as they are rendered
    return (await chat.getByLabel(/^Непрочитанных/).count()) === 0;
  };
  await expect.poll(readToEnd).toBe(true);
});

test('a channel reader sees why comments cannot be opened', async ({ browser, baseURL }) => {
  const { marina } = await createChannel(baseURL, ['Вода спала']);
  const page = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Вода спала').tap();
  await page.route('**/discussion', (route) => route.abort());
  await page.getByRole('button', { name: 'Прокомментировать' }).tap();
  const reason = page.getByText('Не удалось открыть комментарии');
  await reason.tap({ trial: true }); // nothing covers it
  await expect(page.getByRole('button', { name: 'Отключить уведомления' })).toBeVisible();
});
