import { randomUUID } from 'node:crypto';
import { type Browser, expect, type Page } from '@playwright/test';
import { groupStub, messageStub, topicStub } from '../../server/demo/stub-text.ts';
import { sendSong, sendVoice } from '../helpers/songs.ts';
import { callApiAs, sendMessagesAs } from './control.ts';
import {
  chatRow,
  createFriends,
  createGroup,
  openFriends,
  setVisibility,
  signIn,
  timeline,
  WIDE,
  waitUntilStable,
} from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('two quick clicks create one group, without the user who cannot be added, and its new topic appears for both members', async ({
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
    // Only in the dialog: the list below also has a chat with Marina.
    const suggestion = igor.getByRole('dialog').getByRole('button', { name });
    await suggestion.last().click();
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

interface Member {
  userId: string;
  username: string;
}

/** Creates «Поход», a group of two with these topics. */
async function createGroupWithTopics(
  baseURL: string | undefined,
  owner: Member,
  other: Member,
  titles: string[],
) {
  const callApi = <Result>(method: string, path: string, body: object) =>
    callApiAs<Result>(baseURL, owner.username, method, `/conversations/${path}`, body);
  const { conversation } = await callApi<{ conversation: { id: string } }>('POST', 'group', {
    memberIds: [other.userId],
  });
  const { id } = conversation;
  const changeSettings = (settings: object) => callApi('PATCH', `${id}/metadata`, settings);
  await changeSettings({
    titleCiphertext: groupStub(id, 1, 'Поход'),
    metadataCryptoFormat: 'STUB_V1',
    topicsEnabled: true,
  });
  const topicIds: string[] = [];
  for (const title of titles) {
    const { topic } = await callApi<{ topic: { id: string } }>('POST', `${id}/topics`, {
      titleCiphertext: topicStub(id, title),
    });
    topicIds.push(topic.id);
  }
  return { id, changeSettings, topicIds };
}

test('tapping a quote opens its topic, which is then marked as read and keeps its draft', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, changeSettings, topicIds } = await createGroupWithTopics(baseURL, igor, marina, [
    'Еда',
    'Маршрут',
  ]);
  const [food, route] = topicIds;
  const quotedId = await sendMessagesAs(baseURL, igor.username, id, ['Идём вдоль берега'], {
    threadId: route,
  });
  await sendMessagesAs(baseURL, igor.username, id, ['Берём гречку'], {
    threadId: food,
    replyToMessageId: quotedId,
  });

  const page = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').tap();
  await expect(page.getByRole('tab', { name: 'Еда' })).toBeVisible();
  await changeSettings({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  const topic = (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });
  await topic('Еда').tap();
  await page.getByRole('log').getByText('Идём вдоль берега').tap();
  await page.getByRole('textbox', { name: 'Написать в Маршрут' }).pressSequentially('А мост?');
  const goBack = () => page.getByRole('button', { name: 'Назад' }).last().tap();
  await goBack();
  await expect(topic('Маршрут')).toHaveText(/берега$/); // without an unread count
  await topic('Еда').tap();
  await expect(page.getByRole('textbox', { name: 'Написать в Еда' })).toHaveText('');
  await page.keyboard.press('Escape'); // the back button of a phone has the same effect
  await topic('Маршрут').tap();
  await expect(page.getByRole('textbox', { name: 'Написать в Маршрут' })).toHaveText('А мост?');

  await goBack();
  await page.getByRole('button', { name: 'Меню чата' }).tap();
  await page.getByText('Поиск', { exact: true }).last().tap();
  await page.getByPlaceholder('Поиск по чату').fill('гречку');
  await expect(page.getByRole('log').getByText('Берём гречку')).toBeInViewport();
});

test('the list of topics is displayed beside the messages only if both fit', async ({ browser, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, changeSettings } = await createGroupWithTopics(baseURL, igor, marina, ['Еда']);
  await changeSettings({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  const page = await openWindow(browser, { viewport: { width: 800, height: 800 } });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').click();
  const topic = page.getByRole('button', { name: /^Еда.*Нет сообщений/ });
  const field = page.getByRole('textbox', { name: 'Написать в Еда' });
  await topic.click();
  await expect(field).toBeVisible();
  await expect(topic).toHaveCount(0);
  await page.setViewportSize({ width: 1100, height: 800 });
  await expect(topic).toBeVisible();
  await expect(field).toBeVisible();
  await page.setViewportSize({ width: 800, height: 800 });
  await page.getByRole('button', { name: 'Назад' }).click();
  await expect(topic).toBeVisible();
  await expect(field).toHaveCount(0);
});

test('jumping to the end of one topic leaves the others unread', async ({ browser, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, topicIds } = await createGroupWithTopics(baseURL, igor, marina, ['Еда', 'Маршрут']);
  const list = Array.from({ length: 40 }, (_, index) => `Крупа ${index + 1}`);
  await sendMessagesAs(baseURL, igor.username, id, list, { threadId: topicIds[0] });
  await sendMessagesAs(baseURL, igor.username, id, ['Вдоль берега', 'Или лесом', 'Через мост'], {
    threadId: topicIds[1],
  });
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').click();
  await page.getByRole('tab', { name: /Еда/ }).click();
  const toEndButton = page.getByRole('button', { name: /К последнему сообщению/ });
  await toEndButton.click();
  await expect(page.getByRole('log').getByText('Крупа 40')).toBeInViewport();
  await expect(chatRow(page, 'Поход')).toHaveText(/Через мост3$/); // the row ends with the unread count
  await page.getByRole('log').hover();
  await page.mouse.wheel(0, -1500);
  await toEndButton.click();
  await expect(toEndButton).toHaveCount(0);
  await expect(chatRow(page, 'Поход')).toHaveText(/Через мост3$/);
});

/** Waits until a message is in view and has stopped moving. */
async function expectInView(page: Page, text: string) {
  const message = page.getByRole('log').getByText(text, { exact: true });
  await expect(message).toBeInViewport();
  await waitUntilStable(() => message.boundingBox());
}

test('reading one topic leaves the others unread, and updates the counts on both devices of the reader', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, changeSettings, topicIds } = await createGroupWithTopics(baseURL, igor, marina, [
    'Еда',
    'Маршрут',
  ]);
  const [food, route] = topicIds;
  await changeSettings({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  await sendMessagesAs(baseURL, igor.username, id, ['Кто берёт котелок?', 'И соль?'], { threadId: food });
  await sendMessagesAs(baseURL, igor.username, id, ['Вдоль берега', 'Через мост'], { threadId: route });

  const [phone, laptop] = await Promise.all([
    openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } }),
    openWindow(browser, WIDE),
  ]);
  for (const page of [phone, laptop]) await signIn(page, marina.email, marina.password);
  const topic = (page: Page, name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) });
  const goBack = () => phone.getByRole('button', { name: 'Назад' }).last().tap();
  await expect(chatRow(laptop, 'Поход')).toHaveText(/Через мост4$/); // each row ends with its unread count

  await chatRow(phone, 'Поход').tap();
  await expect(topic(phone, 'Еда')).toHaveText(/И соль\?2$/);
  await topic(phone, 'Маршрут').tap();
  await expectInView(phone, 'Через мост');
  await goBack();
  await expect(topic(phone, 'Маршрут')).toHaveText(/Через мост$/);
  await expect(topic(phone, 'Еда')).toHaveText(/И соль\?2$/);
  await goBack();
  await expect(chatRow(phone, 'Поход')).toHaveText(/Через мост2$/);

  await chatRow(laptop, 'Поход').click();
  await expect(topic(laptop, 'Еда')).toHaveText(/И соль\?2$/);
  await chatRow(phone, 'Поход').tap();
  await phone.waitForTimeout(1000); // right after a chat was opened, another tap is ignored as accidental
  await topic(phone, 'Еда').tap();
  for (const name of ['Еда', 'Маршрут']) await expect(topic(laptop, name)).toHaveText(/(соль\?|мост)$/);
  await expect(chatRow(laptop, 'Поход')).toHaveText(/Через мост$/);

  await goBack();
  await sendMessagesAs(baseURL, igor.username, id, ['И чай?'], { threadId: food });
  await sendMessagesAs(baseURL, igor.username, id, ['Или лесом'], { threadId: route });
  await expect(topic(phone, 'Маршрут')).toHaveText(/Или лесом1$/);
  await topic(phone, 'Маршрут').tap();
  await expectInView(phone, 'Или лесом');
  await goBack();
  await expect(topic(laptop, 'Маршрут')).toHaveText(/Или лесом1$/);
  await topic(laptop, 'Еда').click();
  for (const page of [phone, laptop]) {
    await expect(topic(page, 'Еда')).toHaveText(/И чай\?$/);
    await expect(topic(page, 'Маршрут')).toHaveText(/Или лесом$/);
  }
  await goBack();
  for (const page of [phone, laptop]) await expect(chatRow(page, 'Поход')).toHaveText(/Или лесом$/);
});

/** Opens a group with two topics on a phone. These messages from another user are still unread. */
async function openTopicList(
  browser: Browser,
  baseURL: string | undefined,
  { food, route }: Record<'food' | 'route', string[]>,
) {
  const { igor, marina } = await createFriends(baseURL);
  const { id, changeSettings, topicIds } = await createGroupWithTopics(baseURL, igor, marina, [
    'Еда',
    'Маршрут',
  ]);
  await changeSettings({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  await sendMessagesAs(baseURL, igor.username, id, food, { threadId: topicIds[0] });
  await sendMessagesAs(baseURL, igor.username, id, route, { threadId: topicIds[1] });
  const page = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').tap();
  return { page, topic: (name: string) => page.getByRole('button', { name: new RegExp(`^${name}`) }) };
}

test('a topic that is left right after opening it is marked as read, even on a busy page', async ({
  browser,
  baseURL,
}) => {
  const texts = { food: ['И соль?'], route: ['Через мост'] };
  const { page, topic } = await openTopicList(browser, baseURL, texts);
  await expect(topic('Маршрут')).toHaveText(/Через мост1$/);
  await topic('Маршрут').tap();
  await page.evaluate(async () => {
    const frame = () => new Promise(requestAnimationFrame);
    while (!document.querySelector('[role=log]')?.textContent.includes('Через мост')) await frame();
    for (let frameCount = 0; frameCount < 4; frameCount++) await frame();
    const busyUntil = performance.now() + 600;
    while (performance.now() < busyUntil); // blocks the page
    [...document.querySelectorAll<HTMLElement>('[aria-label="Назад"]')].at(-1)!.click();
  });
  await expect(topic('Маршрут')).toHaveText(/Через мост$/);
});

test('reading one topic leaves 60 messages unread in another, which opens at the first of them', async ({
  browser,
  baseURL,
}) => {
  const food = Array.from({ length: 60 }, (_, index) => `Крупа ${index + 1}`);
  const texts = { food, route: ['Вдоль берега', 'Через мост'] };
  const { page, topic } = await openTopicList(browser, baseURL, texts);
  const goBack = () => page.getByRole('button', { name: 'Назад' }).last().tap();
  await topic('Маршрут').tap();
  await expectInView(page, 'Через мост');
  await expect(chatRow(page, 'Поход')).toHaveText(/Через мост60$/); // the row is in the list below
  await goBack();
  await expect(topic('Маршрут')).toHaveText(/Через мост$/);
  await topic('Еда').tap();
  await expectInView(page, 'Крупа 1');
  await goBack();
  await goBack();
  await expect(chatRow(page, 'Поход')).toHaveText(/Через мост(4|5)\d$/); // without those that were in view
});

/** Opens a group with a question in the topic «Еда». */
async function openGroupWithQuestion(browser: Browser, baseURL: string | undefined) {
  const { igor, marina } = await createFriends(baseURL);
  const { id, topicIds } = await createGroupWithTopics(baseURL, igor, marina, ['Еда', 'Маршрут']);
  await sendMessagesAs(baseURL, igor.username, id, ['Берём гречку?'], { threadId: topicIds[0] });
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').click();
  return page;
}

test('a reply goes to the topic of its question, and an attached photo stays in its topic', async ({
  browser,
  baseURL,
}) => {
  const page = await openGroupWithQuestion(browser, baseURL);
  await page.getByRole('log').getByText('Берём гречку?').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Ответить' }).click();
  await expect(page.getByRole('textbox', { name: /^Написать/ })).toBeFocused();
  await page.keyboard.type('И рис');
  await page.keyboard.press('Enter');
  await page.getByRole('tab', { name: 'Еда' }).click();
  await expect(page.getByRole('log').getByText('И рис')).toBeVisible();

  await dropPhotos(page.getByRole('log'), 1);
  const photo = page.getByRole('button', { name: /^Убрать / });
  await expect(photo).toBeVisible();
  await page.getByRole('tab', { name: 'Маршрут' }).click();
  await expect(photo).toHaveCount(0);
  await page.getByRole('tab', { name: 'Еда' }).click();
  await expect(photo).toBeVisible();
});

test('a found message from another topic is replied to there', async ({ browser, baseURL }) => {
  const page = await openGroupWithQuestion(browser, baseURL);
  await page.getByRole('tab', { name: 'Маршрут' }).click();
  await page.getByRole('button', { name: 'Меню чата' }).click();
  await page.getByRole('menuitem', { name: 'Поиск' }).click();
  await page.getByPlaceholder('Поиск по чату').fill('гречку');
  const question = page.getByRole('log').getByText('Берём гречку?');
  await question.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Ответить' }).click();
  await expect(page.getByRole('textbox', { name: 'Написать в Еда' })).toBeFocused();
  await page.keyboard.type('И рис');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('article').filter({ hasText: 'И рис' })).toContainText('Берём гречку?');
});

test('a pinned message opens from another topic that has no messages from that time', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password); // signs in first, so that the device receives everything
  const { id, topicIds } = await createGroupWithTopics(baseURL, igor, marina, ['Еда', 'Маршрут']);
  const [food, route] = topicIds;
  const messageId = await sendMessagesAs(baseURL, igor.username, id, ['Берём гречку'], { threadId: food });
  await callApiAs(baseURL, igor.username, 'POST', `/conversations/${id}/pin`, { messageId });
  const createTexts = (count: number) => Array.from({ length: count }, (_, number) => `Слово ${number}`);
  await sendMessagesAs(baseURL, igor.username, id, createTexts(150), { threadId: food });
  const newestId = await sendMessagesAs(baseURL, igor.username, id, createTexts(30), { threadId: route });
  await callApiAs(baseURL, marina.username, 'POST', `/conversations/${id}/read`, { messageId: newestId });
  await chatRow(page, 'Поход').click();
  await page.getByRole('tab', { name: 'Маршрут' }).click();
  await page.getByRole('button', { name: /^Закреплённое сообщение/ }).click();
  const pinnedMessage = page.getByRole('log').getByText('Берём гречку');
  await expect(pinnedMessage).toBeInViewport();
  await page.waitForTimeout(1500); // by then, the newest messages would have replaced it
  await expect(pinnedMessage).toBeInViewport();
});

test('a draft on the page of scheduled messages of a topic is kept and scheduled for that topic', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, topicIds } = await createGroupWithTopics(baseURL, igor, marina, ['Еда', 'Палатки']);
  const callApi = <Result>(method: string, body?: object) =>
    callApiAs<Result>(baseURL, marina.username, method, `/conversations/${id}/scheduled-messages`, body);
  const tomorrow = new Date(Date.now() + 86_400_000);
  await callApi('POST', {
    clientMessageId: randomUUID(),
    trigger: 'AT_TIME',
    scheduledAt: tomorrow.toISOString(),
    ciphertext: messageStub(id, 'Берём гречку'),
    cryptoFormat: 'STUB_V1',
  });
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').click();
  const field = page.getByRole('textbox', { name: 'Сообщение' }).last();
  const openScheduledMessages = async (topic: string) => {
    await page.getByRole('tab', { name: topic }).click();
    await page.getByRole('button', { name: 'Отложенные сообщения' }).click();
  };
  const goBack = () => page.getByRole('button', { name: 'Назад' }).last().click();
  await openScheduledMessages('Еда');
  await field.fill('И рис');
  await goBack();
  await openScheduledMessages('Палатки');
  await expect(field).toHaveValue('');
  await goBack();
  await openScheduledMessages('Еда');
  await expect(field).toHaveValue('И рис');
  await page.getByRole('button', { name: 'Отложить сообщение' }).click();
  await page.getByRole('menuitem', { name: 'Отправить позже' }).click();
  await page.getByRole('button', { name: /^Отправить (сегодня|завтра) в/ }).click();
  await expect(page.getByRole('button', { name: /И рис/ })).toBeVisible();
  const { scheduled } = await callApi<{ scheduled: { threadId: string | null }[] }>('GET');
  expect(scheduled.map(({ threadId }) => threadId)).toEqual([topicIds[0], null]);

  await field.fill('И соль');
  await callApiAs(baseURL, igor.username, 'DELETE', `/conversations/${id}/topics/${topicIds[0]}`);
  await goBack();
  await expect(page.getByRole('tab', { name: 'Еда' })).toHaveCount(0);
  await openScheduledMessages('General');
  await expect(field).toHaveValue('И соль');
});

test('after a voice message, the next one in its topic plays, even if it is far below and the list of topics is open', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, changeSettings, topicIds } = await createGroupWithTopics(baseURL, igor, marina, [
    'Еда',
    'Палатки',
  ]);
  const [food, tents] = topicIds;
  await sendVoice(baseURL, igor.username, id, 5, { threadId: food });
  await sendVoice(baseURL, igor.username, id, 60, { threadId: tents });
  const texts = Array.from({ length: 20 }, (_, index) => `Гречка ${index}`);
  await sendMessagesAs(baseURL, igor.username, id, texts, { threadId: food });
  await sendVoice(baseURL, igor.username, id, 9, { threadId: food });

  const page = await openWindow(browser);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').click();
  await page.getByRole('tab', { name: /^Еда/ }).click();
  const player = page.getByText(/^Голосовое сообщение/).last();
  await expect(async () => {
    // The first click may only download the message.
    await page.getByRole('button', { name: 'Слушать голосовое сообщение' }).click();
    await expect(player).toBeVisible({ timeout: 1000 });
  }).toPass();
  await changeSettings({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  await expect(page.getByRole('heading', { name: 'Еда' })).toBeVisible();
  await page.getByRole('button', { name: 'Назад' }).click();
  await expect(player).toHaveText(/ 0:09$/);
});

test('the player of a song covers neither topics nor search results', async ({ browser, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id, changeSettings, topicIds } = await createGroupWithTopics(baseURL, igor, marina, ['Еда']);
  await sendMessagesAs(baseURL, igor.username, id, ['Берём гречку'], { threadId: topicIds[0] });
  await sendSong(baseURL, igor.username, marina.userId, { name: 'Тишина.wav', seconds: 60 });
  const page = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(page, marina.email, marina.password);
  // The row of the group contains his name, too.
  await page.getByRole('button', { name: /^Игорь Соколов/ }).tap();
  // Right after a chat was opened, another tap is ignored as accidental.
  await expect(async () => {
    await page.getByRole('button', { name: 'Слушать: Тишина' }).tap({ timeout: 1000 });
    await expect(page.getByRole('slider', { name: 'Перемотка' }).last()).toBeVisible({ timeout: 2000 });
  }).toPass();
  const goBack = () => page.getByRole('button', { name: 'Назад' }).last().tap();
  await goBack();
  await chatRow(page, 'Поход').tap();
  await expect(page.getByRole('slider', { name: 'Перемотка' }).last()).toBeVisible();
  const topicField = page.getByRole('textbox', { name: 'Написать в Еда' });
  await page.getByRole('tab', { name: 'Еда' }).tap();
  await expect(topicField).toBeVisible();

  await changeSettings({ titleCiphertext: groupStub(id, 2, 'Поход'), topicsLayout: 'list' });
  await expect(page.getByRole('tab', { name: 'Еда' })).toHaveCount(0);
  await goBack();
  await page.getByRole('button', { name: /^Еда/ }).tap(); // the first one in the list
  await expect(topicField).toBeVisible();

  await page.getByRole('button', { name: 'Меню чата' }).tap();
  await page.getByText('Поиск', { exact: true }).last().tap();
  await page.getByPlaceholder('Поиск по чату').fill('гречку');
  await page.getByRole('button', { name: 'Списком' }).tap();
  await page
    .getByRole('button', { name: /Берём гречку/ })
    .last()
    .tap();
  await expect(page.getByRole('button', { name: 'Списком' })).toBeVisible();
});

/** Switches to the tab of the page, or away from it until its connection has changed to background mode. */
async function setTabVisible(page: Page, isVisible: boolean) {
  // A few seconds after the page was hidden, its channel reconnects in the background.
  const reconnected = isVisible ? undefined : page.waitForEvent('websocket');
  await setVisibility(page, isVisible ? 'visible' : 'hidden');
  await reconnected;
}

test('a topic and a pin created while the user was in another tab appear on return', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  const callApi = <Result>(method: string, path: string, body: object) =>
    callApiAs<Result>(baseURL, igor.username, method, `/conversations/${groupId}/${path}`, body);
  await callApi('PATCH', 'metadata', {
    titleCiphertext: groupStub(groupId, 1, 'Поход'),
    metadataCryptoFormat: 'STUB_V1',
    topicsEnabled: true,
  });
  const messageId = await sendMessagesAs(baseURL, igor.username, groupId, ['Сбор в девять']);
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Поход').click();
  await expect(timeline(page).getByText('Сбор в девять', { exact: true })).toBeVisible();
  await setTabVisible(page, false);
  await callApi('POST', 'topics', { titleCiphertext: topicStub(groupId, 'Палатки') });
  await callApi('POST', 'pin', { messageId });
  await setTabVisible(page, true);
  await expect(page.getByRole('tab', { name: /Палатки/ })).toBeVisible();
  await expect(page.getByText('Сбор в девять')).toHaveCount(3); // chat row, message and pin
});
