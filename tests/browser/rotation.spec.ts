import { expect, type Page } from '@playwright/test';
import { topicStub } from '../../server/demo/stub-text.ts';
import { callApiAs, sendMessagesAs } from './control.ts';
import {
  chatRow,
  composer,
  createFriends,
  createGroup,
  openFriends,
  openPollForm,
  recordingTimer,
  send,
  signIn,
  timeline,
  waitUntilStable,
} from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

const PORTRAIT = { width: 390, height: 844 };
const LANDSCAPE = { width: 844, height: 390 };
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Resizes the window, and gives the app time to react. */
async function rotate(page: Page, size: typeof PORTRAIT) {
  await page.setViewportSize(size);
  await page.waitForTimeout(700);
}

test('a photo stays open when the phone is rotated, and so does its editor', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await dropPhotos(composer(igor), 1);
  await send(igor, 'С озера');
  const photo = timeline(marina).getByRole('button', { name: /^Фото/ });
  await photo.tap();
  const editButton = button(marina, 'Редактировать');
  await expect(editButton).toBeVisible();
  await rotate(marina, LANDSCAPE);
  await expect(editButton).toBeVisible();
  await rotate(marina, PORTRAIT);
  await expect(editButton).toBeVisible();
  await editButton.tap();
  await button(marina, 'Обрезать').tap();
  await rotate(marina, LANDSCAPE);
  await expect(button(marina, 'Повернуть на 90°')).toBeVisible();
  await rotate(marina, PORTRAIT);
  await button(marina, 'Отмена').tap();
  await button(marina, 'Закрыть редактор').tap();
  await rotate(marina, LANDSCAPE);
  await marina.keyboard.press('Escape');
  await expect(marina.getByPlaceholder('Поиск чатов')).toBeVisible();
  await expect(photo).toBeVisible();
});

test('an unfinished poll survives rotating the phone, and can then be sent', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await openPollForm(marina);
  const questionField = marina.getByPlaceholder('Текст вопроса');
  await questionField.fill('Куда едем?');
  await rotate(marina, LANDSCAPE);
  await expect(questionField).toHaveValue('Куда едем?');
  await marina.getByLabel('Ответ 1', { exact: true }).fill('На озеро');
  await rotate(marina, PORTRAIT);
  await marina.getByLabel('Ответ 2', { exact: true }).fill('В горы');
  await button(marina, 'Создать').tap();
  await expect(timeline(igor).getByText('Куда едем?', { exact: true })).toBeVisible();
});

test('a voice recording continues when the width of the window changes', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const pauseButton = (page: Page) => button(page, 'Приостановить запись');
  const rotations: [speaker: Page, size: typeof PORTRAIT, listener: Page][] = [
    [marina, LANDSCAPE, igor],
    [igor, PORTRAIT, marina],
  ];
  for (const [speaker, size, listener] of rotations) {
    const originalSize = speaker.viewportSize()!;
    await button(speaker, 'Записать голосовое сообщение').press('Enter');
    await expect(pauseButton(speaker)).toBeVisible();
    await rotate(speaker, size);
    await expect(pauseButton(speaker)).toBeInViewport({ ratio: 1 });
    await rotate(speaker, originalSize);
    await expect(pauseButton(speaker)).toBeVisible();
    await rotate(speaker, size);
    const voiceMessage = timeline(listener).getByRole('button', { name: 'Слушать голосовое сообщение' });
    const count = await voiceMessage.count();
    await button(speaker, 'Отправить').click();
    await expect(voiceMessage).toHaveCount(count + 1);
    await rotate(speaker, originalSize);
  }
});

test('a form on top of a chat keeps its text when the window gets wider', async ({ browser, baseURL }) => {
  const { igor, groupId } = await createGroup(baseURL);
  const page = await openWindow(browser, { viewport: { width: 640, height: 800 } });
  await signIn(page, igor.email, igor.password);
  await page.locator(`#chat-row-${groupId}`).click();
  await expect(composer(page)).toBeVisible();
  await page
    .getByRole('button', { name: /участник/ })
    .last()
    .click();
  await button(page, 'Изменить').click();
  const descriptionField = page.getByPlaceholder(/писание/);
  await descriptionField.fill('Каждую пятницу у Марины');
  await rotate(page, { width: 1280, height: 800 });
  await expect(descriptionField).toHaveValue('Каждую пятницу у Марины');
});

test('unsaved text in the profile survives rotating the phone', async ({ browser, baseURL }) => {
  const { marina } = await createFriends(baseURL);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, marina.email, marina.password);
  await page.getByRole('tab', { name: 'Профиль' }).tap();
  await page.getByRole('button', { name: 'Аккаунт' }).first().tap();
  const aboutField = page.getByPlaceholder('Напишите немного о себе');
  await aboutField.fill('Люблю озёра');
  await rotate(page, LANDSCAPE);
  await expect(aboutField).toHaveValue('Люблю озёра');
  await rotate(page, PORTRAIT);
  await expect(aboutField).toHaveValue('Люблю озёра');
});

test('a chat keeps its focus, draft and emoji panel when a rotated phone shows the chat list beside it', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await composer(marina).tap();
  await marina.keyboard.type('Буду');
  await rotate(marina, LANDSCAPE);
  await marina.keyboard.type(' в семь');
  await composer(marina).blur();
  await chatRow(marina, 'Игорь Соколов').tap({ trial: true });
  await expect(composer(marina)).toHaveText('Буду в семь');
  await button(marina, 'Эмодзи, GIF и стикеры').tap();
  for (const size of [PORTRAIT, LANDSCAPE]) {
    await rotate(marina, size);
    await expect(button(marina, 'Клавиатура')).toBeVisible();
  }
  await chatRow(marina, 'Игорь Соколов').tap({ trial: true });
});

test('a chat with new messages keeps its scroll position when the phone is rotated', async ({ browser }) => {
  const { marina, friends } = await openFriends(browser);
  await marina.goBack();
  const texts = Array.from({ length: 40 }, (_, index) => `Новость ${index + 1}`);
  await sendMessagesAs(
    test.info().project.use.baseURL,
    friends.igor.username,
    friends.marina.username,
    texts,
  );
  await chatRow(marina, 'Игорь Соколов').tap();
  await expect(marina.getByText('Непрочитанные сообщения')).toBeInViewport();
  const messages = timeline(marina).getByText(/^Новость \d+$/);
  await waitUntilStable(() => messages.count()); // at first, only some of them are there
  await (await createFinger(marina)).swipe({ x: 200, y: 700 }, { x: 200, y: 200 });
  await expect(marina.getByText('Непрочитанные сообщения')).not.toBeInViewport();
  const readFirstInView = () =>
    messages.evaluateAll((elements) => {
      const headerBottom = 80;
      return elements.find((element) => element.getBoundingClientRect().top > headerBottom)?.textContent;
    });
  const firstInView = await waitUntilStable(readFirstInView);
  await rotate(marina, LANDSCAPE);
  await waitUntilStable(readFirstInView);
  await expect(marina.getByText('Непрочитанные сообщения')).not.toBeInViewport();
  await expect(timeline(marina).getByText(firstInView!, { exact: true })).toBeInViewport();
});

test('a settings page stays open when the phone is rotated', async ({ browser, baseURL }) => {
  const { marina } = await createFriends(baseURL);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, marina.email, marina.password);
  await page.getByRole('tab', { name: 'Профиль' }).tap();
  await page.getByRole('button', { name: 'Интерфейс' }).first().tap();
  const title = page.getByRole('heading', { name: 'Интерфейс' });
  for (const size of [LANDSCAPE, PORTRAIT, LANDSCAPE]) {
    await rotate(page, size);
    await expect(title).toBeVisible();
  }
});

test("the browser's back button asks before it discards unfinished work", async ({ browser }) => {
  const { marina } = await openFriends(browser);
  await button(marina, 'Записать голосовое сообщение').press('Enter');
  await expect(recordingTimer(marina)).toBeVisible();
  await marina.goBack();
  await button(marina, 'Продолжить').tap();
  await marina.goBack();
  await button(marina, 'Сбросить').tap();
  await expect(composer(marina)).toHaveCount(0);
  await chatRow(marina, 'Игорь Соколов').tap();
  await openPollForm(marina);
  const questionField = marina.getByPlaceholder('Текст вопроса');
  await questionField.fill('Куда едем?');
  await marina.goBack();
  await button(marina, 'Отмена').tap();
  await expect(questionField).toHaveValue('Куда едем?');
  await marina.keyboard.press('Escape');
  await button(marina, 'Выйти').tap();
  await expect(questionField).toHaveCount(0);
  await expect(composer(marina)).toBeVisible();
});

test('a voice recording whose topic is deleted is kept in the chat', async ({ browser, baseURL }) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(baseURL, igor.username, method, `/conversations/${groupId}${path}`, body);
  await callApi('PATCH', '/metadata', { topicsEnabled: true });
  const { topic } = await callApi<{ topic: { id: string } }>('POST', '/topics', {
    titleCiphertext: topicStub(groupId, 'Еда'),
  });
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, marina.email, marina.password);
  await page.locator(`#chat-row-${groupId}`).tap();
  await page.getByRole('tab', { name: 'Еда' }).tap();
  await button(page, 'Записать голосовое сообщение').press('Enter');
  await expect(recordingTimer(page)).toBeVisible();
  await callApi('DELETE', `/topics/${topic.id}`);
  await expect(page.getByRole('button', { name: /^Убрать voice/ })).toBeVisible();
});

test('a voice recording pauses while another screen covers the chat', async ({ browser }) => {
  const { marina } = await openFriends(browser);
  await button(marina, 'Записать голосовое сообщение').press('Enter');
  await expect(recordingTimer(marina)).toBeVisible();
  await marina
    .getByRole('button', { name: /^Игорь Соколов/ })
    .last()
    .tap();
  await expect(button(marina, 'Чат')).toBeVisible();
  await marina.keyboard.press('Escape');
  await marina.goBack();
  await expect(button(marina, 'Продолжить запись')).toBeVisible();
});

test('a chat that is opened again from a profile keeps its draft, and is not rendered twice', async ({
  browser,
}) => {
  const { marina } = await openFriends(browser);
  await composer(marina).fill('Уже еду');
  await marina
    .getByRole('button', { name: /^Игорь Соколов/ })
    .last()
    .tap();
  await button(marina, 'Чат').tap();
  await expect(marina.getByRole('textbox', { name: 'Сообщение', includeHidden: true })).toHaveCount(1);
  await expect(composer(marina)).toHaveText('Уже еду');
  await button(marina, 'Отправить').tap();
  await expect(timeline(marina).getByText('Уже еду')).toBeVisible();
  await marina.goBack();
  await expect(button(marina, 'Чат')).toBeVisible();
  await marina.goBack();
  await expect(composer(marina)).toHaveText('');
  await marina.goBack();
  await expect(chatRow(marina, 'Игорь Соколов')).toBeInViewport();
  await expect(composer(marina)).toHaveCount(0);
});
