import { type Browser, expect } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, createGroup, openAs, signIn, waitUntilStable } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

async function openPhoneWithChat(browser: Browser, texts: string[]) {
  const { baseURL } = test.info().project.use;
  const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  await sendMessagesAs(baseURL, writer.username, reader.username, texts);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, reader.email, reader.password);
  const chat = chatRow(page, writer.displayName);
  return { page, chat, touch: await createFinger(page) };
}

/** Opens a group on a phone, in which Igor has asked a question. */
async function openGroupOnPhone(browser: Browser) {
  const { baseURL } = test.info().project.use;
  const { igor, marina, groupId } = await createGroup(baseURL);
  await sendMessagesAs(baseURL, igor.username, groupId, ['Кто берёт палатку?']);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Группа').tap();
  return page;
}

test('dragging scrolls the messages, and swiping one sideways replies to it', async ({ browser }) => {
  const texts = Array.from({ length: 60 }, (_, index) => `Сообщение ${index + 1}`);
  const { page, chat, touch } = await openPhoneWithChat(browser, texts);
  await chat.tap();
  const timeline = page.getByRole('log');
  await expect(timeline).toContainText('Сообщение 1');
  const getScrollTop = () => timeline.evaluate((element) => element.scrollTop);
  const originalScrollTop = await getScrollTop();
  await touch.swipe({ x: 200, y: 600 }, { x: 200, y: 300 });
  await expect.poll(getScrollTop).toBeGreaterThan(originalScrollTop + 200);

  await touch.swipe({ x: 300, y: 400 }, { x: 120, y: 404 });
  await expect(page.getByRole('button', { name: 'Не отвечать' })).toBeVisible();
});

test('swiping sideways opens the next space from a long list of chats, and brings the next search tab into view', async ({
  browser,
}) => {
  const page = await openAs(browser, 'marina_v', { hasTouch: true, isMobile: true });
  const touch = await createFinger(page);
  await expect(chatRow(page, 'Фотопрогулка')).toBeVisible();
  await touch.swipe({ x: 300, y: 500 }, { x: 100, y: 504 });
  await expect(page.getByRole('tab', { name: 'Студия', selected: true })).toBeVisible();

  await page.getByPlaceholder('Поиск чатов').tap();
  await page.getByRole('tab', { name: 'Приложения' }).tap();
  await touch.swipe({ x: 300, y: 500 }, { x: 100, y: 504 });
  await expect(page.getByRole('tab', { name: 'Боты', selected: true })).toBeInViewport({ ratio: 1 });
});

test('the viewport of a phone keeps its size while screens slide in and out', async ({ browser }) => {
  const { page, chat } = await openPhoneWithChat(browser, ['Привет!']);
  const resizes = await page.evaluateHandle(() => {
    const sizes: string[] = [];
    addEventListener('resize', () => sizes.push(`${innerWidth} × ${innerHeight}`));
    return sizes;
  });
  await chat.tap();
  await expect(page.getByRole('log')).toContainText('Привет!');
  await page.getByRole('button', { name: 'Назад' }).tap();
  await expect(page.getByRole('log')).toHaveCount(0);
  expect(await resizes.jsonValue()).toEqual([]);
});

test('messages follow the finger while older ones load, and keep their position behind another screen', async ({
  browser,
  baseURL,
}) => {
  const [reader, friend] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const texts = Array.from({ length: 60 }, (_, index) => `Сообщение ${index + 1}`);
  await sendMessagesAs(baseURL, reader.username, friend.username, texts);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, reader.email, reader.password);
  await chatRow(page, friend.displayName).tap();
  const message = page.getByRole('log').getByText('Сообщение 52', { exact: true });
  const getMessageTop = async () => Math.round((await message.boundingBox())!.y);
  const originalTop = await waitUntilStable(getMessageTop);
  await (await createFinger(page)).swipe({ x: 200, y: 250 }, { x: 200, y: 550 });
  const stableTop = await waitUntilStable(getMessageTop);
  expect(stableTop - originalTop).toBeGreaterThan(250);

  await page.getByRole('button', { name: friend.displayName }).last().tap();
  await expect(page.getByText('Медиа')).toBeVisible();
  await sendMessagesAs(baseURL, friend.username, reader.username, ['Ответ']);
  await page.getByRole('button', { name: 'Назад' }).last().tap();
  await expect(page.getByRole('button', { name: /К последнему сообщению/ })).toBeVisible();
  expect(await waitUntilStable(getMessageTop)).toBe(stableTop);
});

test('a long press on a chat opens its menu, and lifting the finger selects nothing in it', async ({
  browser,
}) => {
  const { page, chat, touch } = await openPhoneWithChat(browser, ['Привет!']);
  const box = (await chat.boundingBox())!;
  await touch.hold({ x: box.x + 200, y: box.y + box.height / 2 });
  const archiveItem = page.getByText('Архивировать чат');
  await expect(archiveItem).toBeVisible();
  await page.waitForTimeout(500); // a click from the lifted finger would have closed it by now
  await archiveItem.tap();
  await expect(chat.filter({ hasText: 'Привет!' })).toHaveCount(0);
});

test('a long press on the name above a message selects the message and opens no chat; swiping does not reply during a selection', async ({
  browser,
}) => {
  const page = await openGroupOnPhone(browser);
  const name = page.getByRole('log').getByText('Игорь Соколов');
  await name.tap({ trial: true });
  const box = (await name.boundingBox())!;
  const touch = await createFinger(page);
  await touch.hold({ x: box.x + 10, y: box.y + 5 });
  await expect(page.getByText('Выбрано 1')).toBeVisible();
  await page.waitForTimeout(500); // a click from the lifted finger would have opened his chat by now
  await expect(page.getByText('Выбрано 1')).toBeVisible();

  await touch.swipe({ x: 300, y: box.y + 20 }, { x: 120, y: box.y + 24 });
  await page.getByRole('button', { name: 'Отменить выбор' }).tap();
  await expect(composer(page)).toBeVisible();
  await expect(page.getByRole('button', { name: 'Не отвечать' })).toHaveCount(0);
});

test('the last message keeps its position when a tap ends its selection', async ({ browser, baseURL }) => {
  const [reader, friend] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const texts = Array.from({ length: 20 }, (_, index) => `Сообщение ${index + 1}`);
  await sendMessagesAs(baseURL, reader.username, friend.username, texts);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, reader.email, reader.password);
  await chatRow(page, friend.displayName).tap();
  const message = page.getByRole('log').getByText('Сообщение 20');
  await message.tap({ trial: true });
  const { x, y } = (await waitUntilStable(() => message.boundingBox()))!;
  const selected = page.getByText('Выбрано 1').waitFor();
  await (await createFinger(page)).hold({ x: x + 10, y: y + 10 }, selected);
  await message.tap();
  await expect(composer(page)).toBeVisible();
  expect((await waitUntilStable(() => message.boundingBox()))!.y).toBe(y);
});

test('a tap on the first line of a message opens its menu, not the chat with its author', async ({
  browser,
}) => {
  const page = await openGroupOnPhone(browser);
  const text = page.getByRole('log').getByText('Кто берёт палатку?');
  await text.tap({ trial: true });
  const { x, y } = (await text.boundingBox())!;
  await page.touchscreen.tap(x + 10, y + 8);
  await expect(page.getByRole('menuitem', { name: 'Ответить' })).toBeVisible();
});

test('scrolling the storage page across its sliders changes no limit; tapping or dragging them does', async ({
  browser,
  baseURL,
}) => {
  const person = await createUser(baseURL);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, person.email, person.password);
  await page.goto('/profile/storage');
  const slider = page.getByRole('slider', { name: 'Автоудаление медиа' });
  await slider.scrollIntoViewIfNeeded();
  const touch = await createFinger(page);
  const pointAt = async (fraction: number) => {
    const { x, y, width, height } = (await slider.boundingBox())!;
    return { x: x + width * fraction, y: y + height / 2 };
  };
  const start = await pointAt(0.05);
  await touch.swipe(start, { x: start.x, y: start.y - 200 });
  await waitUntilStable(() => pointAt(0.05));
  await touch.swipe(await pointAt(0.05), { x: start.x, y: start.y + 100 });
  await expect(slider).toHaveAttribute('aria-valuetext', 'Никогда');

  await slider.scrollIntoViewIfNeeded();
  const middle = await pointAt(0.35);
  await page.touchscreen.tap(middle.x, middle.y);
  await expect(slider).toHaveAttribute('aria-valuetext', '1 неделя');
  await touch.swipe(middle, await pointAt(0.66));
  await expect(slider).toHaveAttribute('aria-valuetext', '1 месяц');
});

for (const [device, userAgent] of Object.entries({ iPhone: 'iPhone', iPad: 'Macintosh' })) {
  test(`a dialog stays above the keyboard of an ${device}, which does not resize the page`, async ({
    browser,
    baseURL,
  }) => {
    const person = await createUser(baseURL);
    const page = await openWindow(browser, { hasTouch: true, userAgent });
    await signIn(page, person.email, person.password);
    await page.goto('/profile/security');
    await page.getByRole('switch', { name: 'PIN-код' }).tap();
    const button = page.getByRole('dialog').getByRole('button', { name: 'Отмена' });
    await expect(button).toBeVisible();
    await page.evaluate(() => {
      Object.defineProperty(visualViewport, 'height', { value: 400 });
      visualViewport!.dispatchEvent(new Event('resize'));
    });
    await expect.poll(async () => (await button.boundingBox())!.y).toBeLessThan(360);
  });
}
