import { setTimeout as sleep } from 'node:timers/promises';
import { type Browser, expect, type Page } from '@playwright/test';
import { BROWSER_ARGS, WHOLE_BROWSER } from './address.ts';
import { newPerson, say } from './control.ts';
import { atRest, chatRow, composer, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { finger } from './touch.ts';
import { openWindow } from './windows.ts';

// A busy browser guesses where a finger goes, and moves the messages too far.
const args = [...BROWSER_ARGS, '--disable-features=ResamplingScrollEvents'];
test.use({ launchOptions: { ...WHOLE_BROWSER, args } });

interface Way {
  /** How far the messages have come down. */
  down: number;
  /** Frames in which they went up, or not all of them by the same way. */
  jumps: string[];
}

/** Looks where the messages in view stand after every frame. */
const follow = (page: Page) =>
  page.evaluate(() => {
    const log = document.querySelector('[role=log]')!;
    const way: Way = { down: 0, jumps: [] };
    Object.assign(window, { way });
    let before = new Map<string, number>();
    const look = () => {
      const { top, bottom } = log.getBoundingClientRect();
      const now = new Map<string, number>();
      const rows = [...log.querySelectorAll<HTMLElement>('[data-entry]')];
      rows.pop(); // a busy page draws the rule above a new message a frame later
      for (const row of rows) {
        const box = row.getBoundingClientRect();
        if (box.bottom > top && box.top < bottom) now.set(row.dataset.entry!, box.bottom);
      }
      const moves = [...now].flatMap(([key, place]) => (before.has(key) ? place - before.get(key)! : []));
      const [least, most] = [Math.min(...moves), Math.max(...moves)];
      if (least < -1 || most - least > 1) way.jumps.push(moves.map(Math.round).join(' '));
      if (moves.length > 0) way.down += most;
      before = now;
    };
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = look;
    const next = () => {
      port2.postMessage(null);
      requestAnimationFrame(next);
    };
    next();
  });
/** Once the last step has been drawn. */
const wayOf = (page: Page) =>
  page.evaluate(async () => {
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame);
    return (window as unknown as { way: Way }).way;
  });

/** On a phone, at the end of a chat with so many messages, to which the friend writes on. */
async function openLongChat(browser: Browser, count: number) {
  const { baseURL } = test.info().project.use;
  const [reader, friend] = await Promise.all([newPerson(baseURL), newPerson(baseURL)]);
  const texts = Array.from({ length: count }, (_, index) => `Сообщение ${index + 1}`);
  await say(baseURL, reader.username, friend.username, texts);
  const page = await openWindow(browser, { hasTouch: true, isMobile: true });
  await signIn(page, reader.email, reader.password);
  await chatRow(page, friend.displayName).tap();
  const message = (text: string) => page.getByRole('log').getByText(text, { exact: true });
  await expect(message(`Сообщение ${count}`)).toBeInViewport();
  await atRest(() => message(`Сообщение ${count}`).boundingBox());
  await follow(page);
  const write = (text: string) => say(baseURL, friend.username, reader.username, [text]);
  return { page, message, write, swipe: (await finger(page)).swipe };
}

test('a finger reads upwards through 300 messages while somebody writes, and nothing else moves them', async ({
  browser,
}) => {
  const { page, message, write, swipe } = await openLongChat(browser, 300);
  const ways: number[] = [];
  let far = 0;
  const drag = async () => {
    await swipe({ x: 200, y: 160 }, { x: 200, y: 780 }, { steps: 8, restMs: 100 });
    const down = await atRest(async () => (await wayOf(page)).down); // a busy page draws the last steps late
    ways.push(down - far);
    far = down;
  };
  await drag();
  let isReading = true;
  const writing = (async () => {
    for (let count = 1; isReading; count++) {
      await write(`Новое ${count}`);
      await sleep(200);
    }
  })();
  while (await message('Сообщение 1').isHidden()) await drag();
  await drag();
  isReading = false;
  await writing;
  expect((await wayOf(page)).jumps).toEqual([]);
  expect(Math.max(...ways)).toBeLessThan(620); // as far as the finger goes
  await expect(message('Сообщение 1')).toBeInViewport();
});

test('a message that comes under the finger rises once that has left', async ({ browser }) => {
  const { page, message, write, swipe } = await openLongChat(browser, 40);
  const reading = swipe({ x: 200, y: 300 }, { x: 200, y: 340 }, { steps: 4, restMs: 1500 });
  await page.waitForFunction(() => (window as unknown as { way: Way }).way.down > 0);
  await write('Новое');
  await expect(message('Новое')).toBeAttached();
  expect((await wayOf(page)).jumps).toEqual([]);
  await reading;
  const bottom = async () => {
    const { y, height } = (await message('Новое').boundingBox())!;
    return y + height;
  };
  const { y } = (await composer(page).boundingBox())!;
  await expect.poll(bottom).toBeLessThan(y);
});

/** The list of chats, and in it one with a hundred new messages. */
async function findUnread(browser: Browser) {
  const { baseURL } = test.info().project.use;
  const [reader, friend] = await Promise.all([newPerson(baseURL), newPerson(baseURL)]);
  const texts = Array.from({ length: 100 }, (_, index) => `Сообщение ${index + 1}`);
  await say(baseURL, friend.username, reader.username, texts);
  const page = await openWindow(browser, WIDE);
  await signIn(page, reader.email, reader.password);
  return { page, chat: chatRow(page, friend.displayName) };
}

test('whoever answers the first of many unread messages has done with the others', async ({ browser }) => {
  const { page, chat } = await findUnread(browser);
  await chat.click();
  await expect(page.getByRole('log').getByText('Сообщение 1', { exact: true })).toBeInViewport();
  await expect(chat).toHaveAccessibleName(/Непрочитанных/);
  await send(page, 'Хорошо');
  await expect(chat).not.toHaveAccessibleName(/Непрочитанных/);
});

test('whoever sends something before the messages are there has done with them', async ({ browser }) => {
  const { page, chat } = await findUnread(browser);
  const { promise, resolve } = Promise.withResolvers<void>();
  await page.route(/\/messages\?/, async (route) => {
    await promise;
    await route.fallback();
  });
  await expect(chat).toHaveAccessibleName(/Непрочитанных/);
  await chat.click();
  await composer(page).pressSequentially('👋');
  await page.getByRole('button', { name: 'Стикер 👋' }).first().click();
  resolve();
  await expect(page.getByRole('log').getByText('Сообщение 100', { exact: true })).toBeInViewport();
  await expect(chat).not.toHaveAccessibleName(/Непрочитанных/);
});
