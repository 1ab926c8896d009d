import { expect, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { chatRow, createFriends, createGroup, send, signIn, WIDE, waitUntilStable } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

declare const requestedFrames: number;
declare const firstTop: number;

const countFrames = () => {
  const { requestAnimationFrame } = window;
  const counters = Object.assign(window, { requestedFrames: 0 });
  window.requestAnimationFrame = (draw) => {
    counters.requestedFrames += 1;
    return requestAnimationFrame(draw);
  };
};

/** Records the position of the first chat when it is first painted. */
const recordFirstTop = () => {
  const paintObserver = new IntersectionObserver(([entry]) => {
    Object.assign(window, { firstTop: entry!.boundingClientRect.top });
    paintObserver.disconnect();
  });
  const observer = new MutationObserver(() => {
    const row = document.querySelector('[id^=chat-row-]');
    if (!row) return;
    observer.disconnect();
    paintObserver.observe(row);
  });
  observer.observe(document, { childList: true, subtree: true });
};

/** Returns the elements with running CSS animations, and the number of frames that scripts request. */
const findMotion = (page: Page) =>
  page.evaluate(async () => {
    const framesBefore = requestedFrames;
    await new Promise((resolve) => setTimeout(resolve, 200));
    const animatedElements = document
      .getAnimations()
      .filter(({ playState }) => playState === 'running')
      .map(({ effect }) => (effect as KeyframeEffect).target!)
      .filter((element) => element.checkVisibility())
      .map(({ outerHTML }) => outerHTML);
    return { animatedElements, frameCount: requestedFrames - framesBefore };
  });

/**
 * Waits less than 20 s, after which the app gives up on the requests held back below, and their animations
 * stop anyway.
 */
const expectNoMotion = (page: Page, description: string) =>
  expect
    .poll(() => findMotion(page), { message: description, timeout: 8000 })
    .toEqual({ animatedElements: [], frameCount: 0 });

const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click();
const holdRequest = () => {};

for (const [size, options] of Object.entries({ wide: WIDE, narrow: {} })) {
  test(`a ${size} window runs no animations out of view`, async ({ browser, baseURL }) => {
    const { igor, marina } = await createFriends(baseURL);
    const page = await openWindow(browser, options);
    await page.addInitScript(countFrames);
    // Placeholders pulse until the suggestions have loaded.
    await page.route(/suggested-bots|open-groups/, holdRequest);
    await page.route('**/messages', (route) =>
      route.request().method() === 'POST' ? holdRequest() : route.continue(),
    );
    await signIn(page, marina.email, marina.password);
    await expect(page.getByText('Вам может быть интересно')).toBeVisible();
    for (const tab of ['Контакты', 'Лента', 'Звонки', 'Профиль']) {
      await openTab(page, tab);
      await expectNoMotion(page, tab);
    }

    await openTab(page, 'Чаты');
    await chatRow(page, igor.displayName).click();
    if (size === 'narrow') await expectNoMotion(page, 'an open chat, which covers the list');
    await send(page, 'Ещё в пути');
    await expect(page.getByLabel('Отправляется').last()).toBeVisible();
    if (size === 'narrow') await page.goBack();
    await openTab(page, 'Лента');
    await expectNoMotion(page, 'the feed, which covers a chat with a message being sent');
  });

  test(`reloading a ${size} window renders the chats in their final position`, async ({
    browser,
    baseURL,
  }) => {
    const [igor, marina] = await Promise.all([
      createUser(baseURL, { displayName: 'Игорь Соколов' }),
      createUser(baseURL, { birthday: '' }), // a card above the chats asks for the birthday
    ]);
    await sendMessagesAs(baseURL, igor.username, marina.username, ['Привет!']);
    const page = await openWindow(browser, options);
    await page.addInitScript(recordFirstTop);
    await signIn(page, marina.email, marina.password);
    for (let reloadCount = 0; reloadCount < 2; reloadCount++) {
      await expect(chatRow(page, igor.displayName)).toBeVisible();
      await expect(page.getByText('Укажите свой день рождения!')).toBeVisible();
      await waitUntilStable(() => page.content());
      await page.reload();
    }
    await expect(chatRow(page, igor.displayName)).toBeVisible();
    await waitUntilStable(() => page.content());
    const tops = await page.evaluate(() => ({
      first: firstTop,
      final: document.querySelector('[id^=chat-row-]')!.getBoundingClientRect().top,
    }));
    expect(tops.first).toBe(tops.final);
  });
}

test('a chat is not painted while another one covers it, and is visible again after going back', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  await sendMessagesAs(baseURL, igor.username, groupId, ['Кто берёт палатку?']);
  const page = await openWindow(browser);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Группа').click();
  // The list may contain it, too.
  const message = page.getByText('Кто берёт палатку?', { exact: true }).last();
  await waitUntilStable(() => message.boundingBox()); // the chat has finished sliding in
  await page.waitForTimeout(800); // an earlier click would count as the second half of a double click
  const isPainted = () => message.evaluate((element) => element.checkVisibility());
  await page.getByRole('button', { name: `Написать: ${igor.displayName}` }).click();
  await expect(page.getByRole('log').getByText('Привет!')).toBeVisible();
  await expect.poll(isPainted).toBe(false);
  await page.goBack();
  await expect.poll(isPainted).toBe(true);
});
