import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, expect, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { BROWSER_ARGS, FULL_BROWSER } from './environment.ts';
import { chatRow, composer, send, signIn, WIDE, waitUntilStable } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

// A busy browser extrapolates the position of a touch, and scrolls too far.
const args = [...BROWSER_ARGS, '--disable-features=ResamplingScrollEvents'];
test.use({ launchOptions: { ...FULL_BROWSER, args } });

interface ScrollReport {
  /** How far the messages have moved down, in pixels. */
  distanceDown: number;
  /** Frames in which they moved up, or not all of them by the same distance. */
  jumps: string[];
}

/** Records the positions of the visible messages after every frame. */
const startRecordingScroll = (page: Page) =>
  page.evaluate(() => {
    const log = document.querySelector('[role=log]')!;
    const report: ScrollReport = { distanceDown: 0, jumps: [] };
    Object.assign(window, { scrollReport: report });
    let previousPositions = new Map<string, number>();
    const measure = () => {
      const { top, bottom } = log.getBoundingClientRect();
      const positions = new Map<string, number>();
      const rows = [...log.querySelectorAll<HTMLElement>('[data-entry]')];
      rows.pop(); // a busy page renders the divider above a new message one frame later
      for (const row of rows) {
        const box = row.getBoundingClientRect();
        if (box.bottom > top && box.top < bottom) positions.set(row.dataset.entry!, box.bottom);
      }
      const shifts = [...positions].flatMap(([key, position]) =>
        previousPositions.has(key) ? position - previousPositions.get(key)! : [],
      );
      const [minShift, maxShift] = [Math.min(...shifts), Math.max(...shifts)];
      if (minShift < -1 || maxShift - minShift > 1) report.jumps.push(shifts.map(Math.round).join(' '));
      if (shifts.length > 0) report.distanceDown += maxShift;
      previousPositions = positions;
    };
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = measure;
    const onFrame = () => {
      port2.postMessage(null);
      requestAnimationFrame(onFrame);
    };
    onFrame();
  });

/** Returns the recorded movement once the last step has been painted. */
const readScrollReport = (page: Page) =>
  page.evaluate(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    return (window as unknown as { scrollReport: ScrollReport }).scrollReport;
  });

/** Opens a chat with `count` messages on a phone, at its end. With `write`, the other user adds a message. */
async function openLongChat(browser: Browser, count: number) {
  const { baseURL } = test.info().project.use;
  const [reader, friend] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const texts = Array.from({ length: count }, (_, index) => `Сообщение ${index + 1}`);
  await sendMessagesAs(baseURL, reader.username, friend.username, texts);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, reader.email, reader.password);
  await chatRow(page, friend.displayName).tap();
  const message = (text: string) => page.getByRole('log').getByText(text, { exact: true });
  await expect(message(`Сообщение ${count}`)).toBeInViewport();
  await waitUntilStable(() => message(`Сообщение ${count}`).boundingBox());
  await startRecordingScroll(page);
  const write = (text: string) => sendMessagesAs(baseURL, friend.username, reader.username, [text]);
  return { page, message, write, swipe: (await createFinger(page)).swipe };
}

test('scrolling up through 300 messages by touch moves them only with the finger, even while another user writes', async ({
  browser,
}) => {
  const { page, message, write, swipe } = await openLongChat(browser, 300);
  const distances: number[] = [];
  let previousTotal = 0;
  const drag = async () => {
    await swipe({ x: 200, y: 160 }, { x: 200, y: 780 }, { steps: 8, restMs: 100 });
    // Waits, because a busy page renders the last steps late.
    const totalDistance = await waitUntilStable(async () => (await readScrollReport(page)).distanceDown);
    distances.push(totalDistance - previousTotal);
    previousTotal = totalDistance;
  };
  await drag();
  let isScrolling = true;
  const messagesSent = (async () => {
    for (let count = 1; isScrolling; count++) {
      await write(`Новое ${count}`);
      await sleep(200);
    }
  })();
  while (await message('Сообщение 1').isHidden()) await drag();
  await drag();
  isScrolling = false;
  await messagesSent;
  expect((await readScrollReport(page)).jumps).toEqual([]);
  expect(Math.max(...distances)).toBeLessThan(620); // no further than the finger
  await expect(message('Сообщение 1')).toBeInViewport();
});

test('a message that arrives during a touch moves into view once the finger is lifted', async ({
  browser,
}) => {
  const { page, message, write, swipe } = await openLongChat(browser, 40);
  const swipeEnded = swipe({ x: 200, y: 300 }, { x: 200, y: 340 }, { steps: 4, restMs: 1500 });
  await page.waitForFunction(
    () => (window as unknown as { scrollReport: ScrollReport }).scrollReport.distanceDown > 0,
  );
  await write('Новое');
  await expect(message('Новое')).toBeAttached();
  expect((await readScrollReport(page)).jumps).toEqual([]);
  await swipeEnded;
  const getMessageBottom = async () => {
    const { y, height } = (await message('Новое').boundingBox())!;
    return y + height;
  };
  const { y: composerTop } = (await composer(page).boundingBox())!;
  await expect.poll(getMessageBottom).toBeLessThan(composerTop);
});

/** Opens a chat list with a chat that has a hundred unread messages. */
async function openListWithUnread(browser: Browser) {
  const { baseURL } = test.info().project.use;
  const [reader, friend] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const texts = Array.from({ length: 100 }, (_, index) => `Сообщение ${index + 1}`);
  await sendMessagesAs(baseURL, friend.username, reader.username, texts);
  const page = await openWindow(browser, WIDE);
  await signIn(page, reader.email, reader.password);
  return { page, chat: chatRow(page, friend.displayName) };
}

test('swiping to the right beside a message does not leave the chat', async ({ browser }) => {
  const { page, swipe } = await openLongChat(browser, 1);
  await swipe({ x: 60, y: 300 }, { x: 360, y: 300 });
  await page.waitForTimeout(500); // the browser would have gone back by now
  await expect(composer(page)).toBeVisible();
});

test('replying to the first of many unread messages marks all of them as read', async ({ browser }) => {
  const { page, chat } = await openListWithUnread(browser);
  await chat.click();
  await expect(page.getByRole('log').getByText('Сообщение 1', { exact: true })).toBeInViewport();
  await expect(chat).toHaveAccessibleName(/Непрочитанных/);
  await send(page, 'Хорошо');
  await expect(chat).not.toHaveAccessibleName(/Непрочитанных/);
});

test('sending a sticker before the messages have loaded marks all of them as read', async ({ browser }) => {
  const { page, chat } = await openListWithUnread(browser);
  const requestsAllowed = Promise.withResolvers<void>();
  await page.route(/\/messages\?/, async (route) => {
    await requestsAllowed.promise;
    await route.fallback();
  });
  await expect(chat).toHaveAccessibleName(/Непрочитанных/);
  await chat.click();
  await composer(page).pressSequentially('👋');
  await page.getByRole('button', { name: 'Стикер 👋' }).first().click();
  requestsAllowed.resolve();
  await expect(page.getByRole('log').getByText('Сообщение 100', { exact: true })).toBeInViewport();
  await expect(chat).not.toHaveAccessibleName(/Непрочитанных/);
});
