import { type Browser, type BrowserContextOptions, expect, type Page } from '@playwright/test';
import { groupStub } from '../../server/demo/stub-text.ts';
import { sendSong } from '../helpers/songs.ts';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import {
  chatRow,
  composer,
  createFriends,
  createGroup,
  goTo,
  send,
  setVisibility,
  signIn,
  timeline,
  WIDE,
  waitUntilStable,
} from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const numberedTexts = (from: number, to: number) =>
  Array.from({ length: to - from + 1 }, (_, index) => `Сообщение ${from + index}`);

/** Signs in as a new user, who has a chat with `count` messages from another user. */
async function openWindowWithChat(
  browser: Browser,
  count: number,
  options: BrowserContextOptions = {},
  prepare = async (_page: Page) => {},
) {
  const { baseURL } = test.info().project.use;
  const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const write = (texts: string[]) => sendMessagesAs(baseURL, writer.username, reader.username, texts);
  await write(numberedTexts(1, count));
  const page = await openWindow(browser, options);
  await prepare(page);
  await signIn(page, reader.email, reader.password);
  const chat = chatRow(page, writer.displayName);
  return { page, chat, write };
}

const downButton = (page: Page) => page.getByRole('button', { name: /К последнему сообщению/ });

/** Returns the visible messages from top to bottom, each with its distance from the top of the timeline. */
const listInView = (page: Page) =>
  timeline(page).evaluate((element) => {
    const box = element.getBoundingClientRect();
    return [...element.querySelectorAll('[data-index]')]
      .map((row) => ({ box: row.getBoundingClientRect(), text: row.textContent }))
      .filter((row) => row.box.bottom > box.top && row.box.top < box.bottom)
      .sort((a, b) => a.box.top - b.box.top)
      .map((row) => ({
        // The text of a row ends with its time.
        number: Number(/Сообщение (\d+?)(?=\d\d:\d\d)/.exec(row.text ?? '')?.[1]),
        top: Math.round(row.box.top - box.top),
      }));
  });

const readStableView = (page: Page) => waitUntilStable(() => listInView(page));

async function scroll(page: Page, distance: number) {
  await readStableView(page);
  await timeline(page).hover();
  await page.mouse.wheel(0, distance);
  return readStableView(page);
}

async function goToEnd(page: Page) {
  await downButton(page).click();
  await expect(downButton(page)).toHaveCount(0);
  await readStableView(page);
}

test('a chat opens at its first unread message, and only messages that were seen count as read', async ({
  browser,
}) => {
  const { page, chat, write } = await openWindowWithChat(browser, 150);
  await expect(chat).toContainText('99+');
  await chat.click();
  await expect(page.getByText('Непрочитанные сообщения')).toBeInViewport();
  await expect(downButton(page)).toHaveAccessibleName(/новых: 1[34]\d/);
  expect((await listInView(page))[0]!.number).toBe(1);

  const lastSeenNumber = (await scroll(page, 2000)).at(-1)!.number;
  await page.getByRole('button', { name: 'Назад' }).click();
  await chat.click();
  await expect(page.getByText('Непрочитанные сообщения')).toBeInViewport();
  expect(Math.abs((await listInView(page))[0]!.number - lastSeenNumber)).toBeLessThan(4);

  await goToEnd(page);
  await expect(timeline(page).getByText('Сообщение 150')).toBeInViewport();
  await page.getByRole('button', { name: 'Назад' }).click();
  await expect(chat.getByLabel(/^Непрочитанных/)).toHaveCount(0);

  await write(numberedTexts(151, 160));
  await expect(chat).toContainText('Сообщение 160');
  await chat.click();
  const firstUnread = timeline(page).locator('[data-index]').filter({ hasText: 'Непрочитанные сообщения' });
  await expect(firstUnread).toContainText('Сообщение 151');
});

async function startSong(page: Page) {
  const player = page.getByRole('slider', { name: 'Перемотка' }).last();
  // Right after a chat was opened, another click is ignored as accidental.
  await expect(async () => {
    await page.getByRole('button', { name: 'Слушать: Тишина' }).click({ timeout: 1000 });
    await expect(player).toBeVisible({ timeout: 2000 });
  }).toPass();
}

test('the first unread message is below the player of a song, not behind it', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendMessagesAs(baseURL, igor.username, marina.username, numberedTexts(1, 30));
  await sendSong(baseURL, igor.username, marina.userId, { name: 'Тишина.wav', seconds: 60 });
  await signIn(page, marina.email, marina.password);
  const chat = chatRow(page, 'Игорь Соколов');
  await chat.click();
  await goToEnd(page);
  await startSong(page);
  await page.getByRole('button', { name: 'Назад' }).click();
  await sendMessagesAs(baseURL, igor.username, marina.username, numberedTexts(31, 60));
  await expect(chat).toContainText('Сообщение 60');
  await chat.click();
  await expect(page.getByText('Непрочитанные сообщения')).toBeInViewport();
  const firstUnread = (await readStableView(page)).find(({ number }) => number === 31)!;
  expect(firstUnread.top).toBeGreaterThanOrEqual(60); // the height of the player
});

test('messages at the start of a chat do not move when a song starts or ends', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendSong(baseURL, igor.username, marina.userId, { name: 'Тишина.wav', seconds: 60 });
  await sendMessagesAs(baseURL, igor.username, marina.username, numberedTexts(1, 30));
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Игорь Соколов').click();
  await scroll(page, -5000);
  const message = timeline(page).getByText('Сообщение 1', { exact: true });
  const readPosition = () => waitUntilStable(() => message.boundingBox());
  const position = await readPosition();
  await startSong(page);
  expect(await readPosition()).toEqual(position);
  await page.getByRole('button', { name: 'Закрыть', exact: true }).last().click();
  await expect(page.getByRole('slider', { name: 'Перемотка' })).toHaveCount(0);
  expect(await readPosition()).toEqual(position);
});

test('a scrolled chat list does not move when playback ends or the network is lost', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const others = await Promise.all(Array.from({ length: 12 }, () => createUser(baseURL)));
  for (const { username } of others) await sendMessagesAs(baseURL, username, igor.username, ['Привет!']);
  await sendSong(baseURL, marina.username, igor.userId, { name: 'Тишина.wav', seconds: 60 });
  await signIn(page, igor.email, igor.password);
  await chatRow(page, 'Марина Ветрова').click();
  await startSong(page);
  await page.getByRole('button', { name: 'Назад' }).click();
  const closePlayer = page.getByRole('button', { name: 'Закрыть', exact: true });
  await expect(closePlayer).toHaveCount(1); // the chat has its own
  const chat = chatRow(page, others[5]!.displayName);
  await chat.hover();
  await page.mouse.wheel(0, 200);
  const readPosition = () => waitUntilStable(() => chat.boundingBox());
  const position = await readPosition();
  await closePlayer.click();
  await expect(closePlayer).toHaveCount(0);
  expect(await readPosition()).toEqual(position);
  await page.context().setOffline(true);
  await expect(page.getByText('Соединение…')).toBeVisible();
  expect(await readPosition()).toEqual(position);
});

test('a new pinned message does not scroll a chat that is slightly above its end', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const texts = numberedTexts(1, 30);
  const messageId = await sendMessagesAs(baseURL, igor.username, marina.username, texts);
  await signIn(page, marina.email, marina.password);
  const chat = chatRow(page, 'Игорь Соколов');
  const chatId = (await chat.getAttribute('id'))!.replace('chat-row-', '');
  await chat.click();
  await goToEnd(page);
  await scroll(page, -60);
  const message = timeline(page).getByText('Сообщение 25', { exact: true });
  const position = await message.boundingBox();
  await callApiAs(baseURL, igor.username, 'POST', `/conversations/${chatId}/pin`, { messageId });
  await expect(page.getByText('Закреплённое сообщение')).toBeVisible();
  expect(await waitUntilStable(() => message.boundingBox())).toEqual(position);
});

test('a chat opens with its link previews, so that its messages do not move', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendMessagesAs(baseURL, igor.username, marina.username, ['https://example.com/lake']);
  await signIn(page, marina.email, marina.password);
  const chat = chatRow(page, 'Игорь Соколов');
  await chat.click();
  await expect(timeline(page).getByText('База «Тихий берег»')).toBeVisible();
  await expect(async () => {
    await page.waitForTimeout(2500); // until the preview is saved
    await page.goto('/chats');
    await expect(chat).toBeVisible();
    await page.waitForTimeout(500); // until the saved previews are read
    const firstText = page.waitForFunction(() => document.querySelector('[role=log]')?.textContent);
    await chat.click();
    expect(await (await firstText).jsonValue()).toContain('База «Тихий берег»');
  }).toPass();
});

/** Returns the positions of a message in all painted frames of one second, which starts once it is rendered. */
const recordPositions = (page: Page, text: string) =>
  page.evaluate(async (messageText) => {
    const positions: number[] = [];
    const { port1, port2 } = new MessageChannel();
    for (let end = Infinity; performance.now() < end; ) {
      await new Promise(requestAnimationFrame);
      const messages = [...document.querySelectorAll('[role=log] [data-entry]')];
      const message = messages.find(({ textContent }) => textContent?.includes(messageText));
      port2.postMessage(null); // arrives right after the frame is painted; a timeout may fire later
      await new Promise((resolve) => {
        port1.onmessage = resolve;
      });
      if (!message) continue; // or it was added after this frame, and is not painted yet
      if (positions.length === 0) end = performance.now() + 1000;
      positions.push(Math.round(message.getBoundingClientRect().top));
    }
    return positions;
  }, text);

test('messages do not move when a chat opens, and only up when a long message is sent', async ({
  page,
  baseURL,
}) => {
  const { marina } = await createFriends(baseURL);
  await signIn(page, marina.email, marina.password);
  const positionsWhileOpening = recordPositions(page, 'Привет!');
  await chatRow(page, 'Игорь Соколов').click();
  expect(new Set(await positionsWhileOpening).size).toBe(1);

  await composer(page).click();
  for (const line of ['Палатка', 'Котелок', 'Спички', 'Карта']) {
    await page.keyboard.type(line);
    await page.keyboard.press('Shift+Enter');
  }
  await waitUntilStable(() => composer(page).boundingBox());
  const positionsWhileSending = recordPositions(page, 'Привет!');
  await page.keyboard.press('Enter');
  const positions = await positionsWhileSending;
  expect(positions).toEqual(positions.toSorted((a, b) => b - a));
});

test('marking an open chat as read in the list also clears the count on its scroll button', async ({
  browser,
}) => {
  const { page, chat } = await openWindowWithChat(browser, 60, WIDE);
  await chat.click();
  await expect(downButton(page)).toHaveAccessibleName(/новых: \d+/);
  await chat.click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Отметить прочитанным' }).click();
  await expect(downButton(page)).toHaveAccessibleName('К последнему сообщению');
  await scroll(page, 300);
  await expect(chat.getByLabel(/^Непрочитанных/)).toHaveCount(0);
});

test('while a voice message is recorded, nothing covers the lock, and it rises with the finger', async ({
  browser,
}) => {
  const { page, chat } = await openWindowWithChat(browser, 60);
  await chat.click();
  await expect(downButton(page)).toBeVisible();
  await page.getByRole('button', { name: 'Записать голосовое сообщение' }).hover();
  await page.mouse.down();
  const lock = page.getByText('\uf193'); // in the icon font
  const { x, y } = (await lock.boundingBox())!;
  await expect(downButton(page)).toHaveCount(0);
  await page.mouse.move(x, 760, { steps: 2 });
  await expect.poll(async () => (await lock.boundingBox())!.y).toBeLessThan(y);
  await page.mouse.move(200, 820); // cancels the recording
  await page.mouse.up();
  await expect(downButton(page)).toBeVisible();
});

test('a chat opens at its first new message even if the chat list has missed it, and marks no unseen ones as read', async ({
  browser,
}) => {
  let dropsEvents = false;
  const { page, chat, write } = await openWindowWithChat(browser, 30, {}, async (reader) => {
    await reader.routeWebSocket(/\/ws/, (socket) => {
      const server = socket.connectToServer();
      server.onMessage((message) => {
        const isEvent = String(message).startsWith('42'); // other messages keep the connection alive
        if (!(dropsEvents && isEvent)) socket.send(message);
      });
    });
  });
  await chat.click();
  await goToEnd(page);
  await page.getByRole('button', { name: 'Назад' }).click();
  await expect(chat.getByLabel(/^Непрочитанных/)).toHaveCount(0);
  await page.waitForTimeout(800); // an earlier click would count as the second half of a double click
  await chat.click();
  await expect(timeline(page)).toBeVisible();
  expect((await readStableView(page)).at(-1)!.number).toBe(30);
  await page.getByRole('button', { name: 'Назад' }).click();

  dropsEvents = true;
  await write(numberedTexts(31, 90));
  await page.waitForTimeout(800); // an earlier click would count as the second half of a double click
  await page.route(/\/messages\?/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await chat.click();
  await expect(timeline(page).getByText('Сообщение 30')).toBeInViewport();
  const firstUnread = timeline(page).locator('[data-index]').filter({ hasText: 'Непрочитанные сообщения' });
  await expect(firstUnread).toContainText('Сообщение 31');
  await expect(firstUnread).toBeInViewport();
  await readStableView(page);
  await expect(timeline(page).getByText('Сообщение 90', { exact: true })).not.toBeInViewport();
  // Messages that were seen count as read.
  await expect(downButton(page)).toHaveAccessibleName(/новых: [45]\d/);
  dropsEvents = false;
  await page.goto('/chats');
  await expect(chat).toContainText(/[45]\d$/);
});

test('new messages stay unread while a link to an old one loads slowly', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const write = (texts: string[]) => sendMessagesAs(baseURL, marina.username, igor.username, texts);
  const oldId = await write(['Старое слово']);
  const messageId = await write(numberedTexts(1, 120));
  await signIn(page, igor.email, igor.password);
  const chat = chatRow(page, 'Марина Ветрова');
  const chatId = (await chat.getAttribute('id'))!.replace('chat-row-', '');
  await callApiAs(baseURL, igor.username, 'POST', `/conversations/${chatId}/read`, { messageId });
  await write(numberedTexts(121, 140));
  await expect(chat.getByText('20', { exact: true })).toBeVisible();
  await page.route(/aroundMessageId/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await goTo(page, `/chats/${chatId}?messageId=${oldId}`);
  await expect(timeline(page).getByText('Старое слово')).toBeInViewport();
  await page.goBack();
  await expect(chat.getByText('20', { exact: true })).toBeVisible();
});

test('the whole history scrolls without jumps or blank areas', async ({ browser }) => {
  const { page, chat } = await openWindowWithChat(browser, 260);
  await chat.click();
  await goToEnd(page);
  let rows = await listInView(page);
  expect(rows.at(-1)!.number).toBe(260);
  for (let step = 0; rows[0]!.number > 1 && step < 80; step++) {
    const previousRows = rows;
    rows = await scroll(page, -400);
    const firstNumber = rows[0]!.number;
    expect(rows.map(({ number }) => number)).toEqual(rows.map((_, index) => firstNumber + index));
    for (const { number, top } of rows) {
      const previous = previousRows.find((row) => row.number === number);
      if (previous && firstNumber > 1) expect(top - previous.top).toBe(400);
    }
  }
  expect(rows[0]!.number).toBe(1);
});

test('loading older messages of the same day does not move the ones in view', async ({ browser }) => {
  const { page, chat } = await openWindowWithChat(browser, 200);
  await page.route(/messages\?.*beforeSequence/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 800));
    await route.continue();
  });
  await chat.click();
  await goToEnd(page);
  const getTextBox = (text: string) => timeline(page).getByText(text, { exact: true }).boundingBox();
  await timeline(page).hover();
  // If preloaded messages are added at that moment, the first row is still out of view.
  await expect(async () => {
    await page.mouse.wheel(0, -100_000);
    await expect(timeline(page).locator('[data-index="0"]')).toBeInViewport({ timeout: 500 });
  }).toPass();
  const [topRow] = await listInView(page);
  const text = `Сообщение ${topRow!.number}`;
  const originalBox = await getTextBox(text);
  await expect(timeline(page).getByText(`Сообщение ${topRow!.number - 1}`, { exact: true })).toBeAttached();
  expect(await waitUntilStable(() => getTextBox(text))).toEqual(originalBox);
});

test('incoming messages do not scroll a chat that is scrolled up, but sending one scrolls it to the end', async ({
  browser,
}) => {
  const { page, chat, write } = await openWindowWithChat(browser, 60);
  await chat.click();
  await goToEnd(page);
  await write(['Сообщение 61']);
  await expect(timeline(page).getByText('Сообщение 61')).toBeInViewport();

  const originalView = await scroll(page, -1500);
  await write(numberedTexts(62, 64));
  await expect(downButton(page)).toHaveAccessibleName(/новых: 3/);
  expect(await listInView(page)).toEqual(originalView);

  await send(page, 'Своё');
  await expect(timeline(page).getByText('Своё')).toBeInViewport();
  await expect(downButton(page)).toHaveCount(0);

  await scroll(page, -800);
  await composer(page).pressSequentially('Две');
  await page.keyboard.press('Shift+Enter');
  await send(page, 'строки'); // the composer shrinks while the list is scrolling
  await expect(timeline(page).getByText('строки')).toBeInViewport();
});

test('the scroll position survives a reload, switching chats and resizing the window', async ({
  browser,
}) => {
  const { page, chat } = await openWindowWithChat(browser, 120, WIDE);
  await chat.click();
  await goToEnd(page);
  const [topRow] = await scroll(page, -3000);
  const expectSamePosition = () => expect.poll(async () => (await listInView(page))[0]).toEqual(topRow);

  await page.getByRole('button', { name: 'Закрыть чат' }).click();
  await chat.click();
  await expectSamePosition();
  await page.setViewportSize({ width: 390, height: 800 });
  await expect(page).toHaveURL(/chats\/./);
  await expectSamePosition();
  await page.reload();
  await expectSamePosition();
  await page.setViewportSize(WIDE.viewport);
  await expectSamePosition();
});

test('after a change of time zone, an open chat keeps its position and shows local times', async ({
  browser,
}) => {
  const { page, chat } = await openWindowWithChat(browser, 60, WIDE);
  await chat.click();
  await goToEnd(page);
  const [topRow] = await scroll(page, -1000);
  const timeLabels = [timeline(page), chat].map((container) => container.getByText(/^\d\d:\d\d$/).last());
  const originalTimes = await Promise.all(timeLabels.map((time) => time.innerText()));
  const cdpSession = await page.context().newCDPSession(page);
  await cdpSession.send('Emulation.setTimezoneOverride', { timezoneId: 'Asia/Kathmandu' });
  await setVisibility(page, 'visible');
  for (const [index, time] of timeLabels.entries()) await expect(time).not.toHaveText(originalTimes[index]!);
  await expect.poll(async () => (await listInView(page))[0]).toEqual(topRow);
});

test('a page with an open chat closes without a prompt', async ({ browser }) => {
  const { page, chat } = await openWindowWithChat(browser, 3);
  await chat.click();
  await composer(page).click(); // browsers only ask after the user has interacted with the page
  const dialogTypes: string[] = [];
  page.on('dialog', (dialog) => {
    dialogTypes.push(dialog.type());
    void dialog.accept();
  });
  await page.reload();
  await expect(timeline(page).getByText('Сообщение 3')).toBeVisible();
  expect(dialogTypes).toEqual([]);
});

test('the newest message stays in view while the composer grows', async ({ browser }) => {
  const { page, chat } = await openWindowWithChat(browser, 40);
  await chat.click();
  await goToEnd(page);
  const measureDistance = async () => {
    const [message, field] = await Promise.all([
      timeline(page).getByText('Сообщение 40').boundingBox(),
      composer(page).boundingBox(),
    ]);
    return Math.round(field!.y - message!.y);
  };
  const distance = await measureDistance();
  await composer(page).click();
  for (let line = 0; line < 4; line++) await page.keyboard.press('Shift+Enter');
  await expect.poll(measureDistance).toBe(distance);
});

test('the newest message stays in view when a reaction makes it taller', async ({ browser }) => {
  const { page, chat } = await openWindowWithChat(browser, 40);
  await chat.click();
  await goToEnd(page);
  await timeline(page).getByText('Сообщение 40').dblclick();
  await expect(page.getByRole('button', { name: /^Реакция 👍/ })).toBeVisible();
  const measureHiddenPart = () =>
    timeline(page).evaluate((list) => list.scrollHeight - list.clientHeight - list.scrollTop);
  expect(await waitUntilStable(measureHiddenPart)).toBe(0);
});

for (const [screen, options] of [
  ['wide', WIDE],
  ['narrow', { hasTouch: true, viewport: { width: 390, height: 844 } }],
] as const) {
  test(`nothing moves while sent messages are confirmed one after another, on a ${screen} screen`, async ({
    browser,
  }) => {
    const { page, chat } = await openWindowWithChat(browser, 30, options);
    await chat.click();
    await goToEnd(page);
    const requestsAllowed = Promise.withResolvers<void>();
    await page.route('**/messages', async (route) => {
      await requestsAllowed.promise;
      await page.waitForTimeout(150); // a slow connection
      await route.continue();
    });
    for (let count = 1; count <= 6; count++) {
      await composer(page).pressSequentially(`Строка ${count}`);
      await page.getByRole('button', { name: 'Отправить', exact: true }).click();
    }
    await expect(timeline(page).getByLabel('Отправляется')).toHaveCount(6);
    await readStableView(page);
    const movedRows = timeline(page).evaluate(async (element) => {
      const readRowPositions = () =>
        new Map(
          [...element.querySelectorAll('[data-index]')].map((row) => [
            /Строка \d|Сообщение \d\d/.exec(row.textContent ?? '')?.[0],
            row.getBoundingClientRect().top,
          ]),
        );
      const originalPositions = readRowPositions();
      const moves = new Set<string>();
      while (element.querySelector('[aria-label="Отправляется"]')) {
        for (const [text, top] of readRowPositions()) {
          if (originalPositions.get(text) !== top)
            moves.add(`${text}: ${originalPositions.get(text)} → ${top}`);
        }
        await new Promise(requestAnimationFrame);
      }
      return [...moves];
    });
    requestsAllowed.resolve();
    expect(await movedRows).toEqual([]);
  });
}

test('tapping the quote in a reply scrolls to the quoted message, even if it is far above', async ({
  browser,
  baseURL,
}) => {
  const [reader, writer] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const write = (texts: string[], replyToMessageId?: string) =>
    sendMessagesAs(baseURL, writer.username, reader.username, texts, { replyToMessageId });
  const questionId = await write(['Кто возьмёт палатку?']);
  await write(numberedTexts(1, 300));
  await write(['Я возьму'], questionId);
  const page = await openWindow(browser, { hasTouch: true, viewport: { width: 390, height: 844 } });
  await signIn(page, reader.email, reader.password);
  await chatRow(page, writer.displayName).tap();
  await goToEnd(page);
  await expect(timeline(page).getByText('Я возьму')).toBeInViewport();
  const quote = timeline(page).getByRole('button', { name: /Кто возьмёт палатку/ });
  await quote.tap();
  await expect(timeline(page).getByText('Сообщение 1', { exact: true })).toBeInViewport();
});

test('reactions count as seen once the user views them, and their button does not cover the newest message', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const write = (texts: string[]) => sendMessagesAs(baseURL, igor.username, marina.username, texts);
  const firstId = await write(['Сообщение 0']);
  const newestId = await write(numberedTexts(1, 30));
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  const chat = chatRow(page, 'Марина Ветрова');
  await chat.click();
  await downButton(page).click();
  const newestMessage = timeline(page).getByRole('article').filter({ hasText: 'Сообщение 30' });
  await expect(newestMessage).toBeInViewport();

  const path = `/conversations/${(await chat.getAttribute('id'))!.replace('chat-row-', '')}/messages`;
  const react = (id: string) =>
    callApiAs(baseURL, marina.username, 'PUT', `${path}/${id}/reactions`, { emoji: '🔥' });
  await react(firstId);
  const reactionsButton = page.getByRole('button', { name: /К новым реакциям/ });
  await expect(reactionsButton).toBeVisible();
  const measureOverlap = async () => {
    const messageBox = (await newestMessage.boundingBox())!;
    const buttonBox = (await reactionsButton.boundingBox())!;
    return messageBox.y + messageBox.height - buttonBox.y;
  };
  await expect.poll(measureOverlap).toBeLessThanOrEqual(0);

  await page.evaluate(() => Object.assign(document, { hasFocus: () => false }));
  await react(newestId);
  await expect(reactionsButton).toHaveAccessibleName('К новым реакциям, новых: 2');
  await page.evaluate(() => {
    Object.assign(document, { hasFocus: () => true });
    window.dispatchEvent(new Event('focus'));
  });
  await expect(reactionsButton).toHaveAccessibleName('К новым реакциям, новых: 1');
});

test('clicking a pinned message while the chat is still loading scrolls to it', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, groupId } = await createGroup(baseURL);
  const pinnedId = await sendMessagesAs(baseURL, igor.username, groupId, [
    ...numberedTexts(1, 40),
    'Сбор у вокзала',
  ]);
  await sendMessagesAs(baseURL, igor.username, groupId, numberedTexts(41, 80));
  const chatPath = `/conversations/${groupId}`;
  await callApiAs(baseURL, igor.username, 'POST', `${chatPath}/pin`, { messageId: pinnedId });
  await callApiAs(baseURL, igor.username, 'PATCH', `${chatPath}/metadata`, {
    titleCiphertext: groupStub(groupId, 1, 'Поход'),
    metadataCryptoFormat: 'STUB_V1',
  });
  const page = await openWindow(browser, WIDE);
  await signIn(page, marina.email, marina.password);
  await page.route(/\/messages\?/, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await chatRow(page, 'Поход').click();
  await page.getByRole('button', { name: /Закреплённое сообщение/ }).click();
  await expect(timeline(page).getByText('Сбор у вокзала')).toBeInViewport();
  await page.waitForTimeout(3500); // the chat has finished opening
  await expect(timeline(page).getByText('Сбор у вокзала')).toBeInViewport();
});
