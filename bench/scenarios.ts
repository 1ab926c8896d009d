import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { createChat } from '../server/api/chats.ts';
import { LEGACY_SPACE_ID } from '../src/model/types/spaces.ts';
import { createFinger } from '../tests/browser/touch.ts';
import { AppClient } from '../tests/helpers/app-client.ts';
import { chooseThread, streamedReply } from './bots.ts';
import { calls } from './calls.ts';
import { cards, forward, vote } from './cards.ts';
import { editPhoto } from './editor.ts';
import { feed } from './feed.ts';
import { album, photo, song, upload } from './files.ts';
import { miniApps } from './mini-apps.ts';
import { fillSignIn, importDatabase, openBrowser, signIn, VIEWPORT } from './page.ts';
import { contactSearch, dragWallpaper, groupPage, sharedMedia, spacePage } from './people.ts';
import { searchInChat } from './search.ts';
import { appearance, storage } from './settings.ts';
import { hideSpace } from './spaces.ts';
import {
  type Bench,
  composer,
  DOUBLE_CLICK_GUARD_MS,
  findChatRow,
  goBack,
  type Measurement,
  measureScrolling,
  median,
  openChat,
  percentile99,
  reload,
  repeat,
  TAP_MS,
} from './steps.ts';
import { animatedStickers, manyStickers } from './stickers.ts';
import { browsePhotos } from './viewer.ts';
import { weight } from './weight.ts';
import { getMessageText } from './world.ts';

const FRAME_MS = 17;
const RUNS = 5;
const CHATS_IN_VIEW = 8;

async function start(bench: Bench): Promise<Measurement[]> {
  const [, ...values] = await repeat(RUNS + 1, () => reload(bench));
  return [{ name: 'first chat rows after a reload', values, unit: 'ms', target: 250, slowTarget: 350 }];
}

/**
 * Starts after the browser was closed: no code is compiled yet, and the service worker has to start as well.
 */
async function coldStart({ url, world }: Bench): Promise<Measurement[]> {
  const folder = mkdtempSync(path.join(tmpdir(), 'kestrup-bench-cold-'));
  let context = await openBrowser(folder);
  const waitUntilCached = async (page: Page) => {
    await page.evaluate(() => navigator.serviceWorker.ready);
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.waitForTimeout(2000); // the browser stores its compiled code
  };
  const [page] = context.pages();
  await importDatabase(page!, url, world.device);
  await signIn(page!, url, world.reader.email, world.reader.password!);
  await waitUntilCached(page!);
  const values = await repeat(RUNS + 1, async () => {
    await context.close();
    context = await openBrowser(folder);
    const [newPage] = context.pages();
    await newPage!.goto(`${url}/chats`);
    const painted = await newPage!.evaluate(() => window.firstRow);
    await waitUntilCached(newPage!);
    return painted;
  });
  await context.close();
  return [
    { name: 'the same in a browser that just started', values: values.slice(1), unit: 'ms', target: 1200 },
  ];
}

async function open(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const first: number[] = [];
  const short: number[] = [];
  const long: number[] = [];
  const again: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    await reload(bench);
    first.push(await openChat(page, world.chats.at(-3 - run)!));
    await goBack(page);
    // Alternates, so that the order makes no difference.
    for (const chat of run % 2 ? [world.long, world.short] : [world.short, world.long]) {
      (chat === world.long ? long : short).push(await openChat(page, chat));
      await goBack(page);
    }
    again.push(await openChat(page, world.long));
    await goBack(page);
  }
  await page.setViewportSize({ width: 1280, height: 844 });
  const besideList = await repeat(2 * RUNS, async (run) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    return openChat(page, run % 2 ? world.long : world.short);
  });
  await page.setViewportSize(VIEWPORT);
  await goBack(page);
  return [
    { name: 'the very first chat', values: first, unit: 'ms', target: 100 },
    { name: 'a chat of 100 messages', values: short, unit: 'ms', target: 50 },
    { name: 'a chat of 10,000 messages', values: long, unit: 'ms', target: 50 },
    { name: 'the same chat again', values: again, unit: 'ms', target: 50 },
    { name: 'a chat beside the list of a wide window', values: besideList, unit: 'ms', target: 50 },
    { name: 'long against short', values: [median(long) / median(short)], unit: '×', target: 1.2 },
  ];
}

/** Unlike a mouse pointer, a finger does not hover over a row first. */
async function tap({ url, world }: Bench): Promise<Measurement[]> {
  const context = await openBrowser('', { hasTouch: true, isMobile: true });
  const page = context.pages()[0]!;
  await importDatabase(page, url, world.device);
  await signIn(page, url, world.reader.email, world.reader.password!);
  const touch = await createFinger(page);
  const values = await repeat(2 * RUNS + 2, async (run) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    const duration = await openChat(page, run % 2 ? world.long : world.short, async (row) => {
      const { x, y } = (await row.boundingBox())!;
      await touch.hold({ x: x + 150, y: y + 30 }, TAP_MS);
    });
    await page.goBack();
    await page.waitForTimeout(DOUBLE_CLICK_GUARD_MS);
    return duration;
  });
  await context.close();
  return [
    { name: 'a chat opened by a finger', values: values.slice(2), unit: 'ms', target: 100, slowTarget: 100 },
  ];
}

async function type(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  await openChat(page, world.long);
  await composer(page).click();
  await page.evaluate(() => window.meter.waitUntilIdle());
  const text = 'How fast this is written';
  await page.evaluate(() => {
    window.frameRecorder = window.meter.recordFrames();
  });
  const values = await repeat(text.length, async (index) => {
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(
        (typed) =>
          window.meter.waitForPaint('[role=textbox], textarea, [contenteditable=true]', typed, 'keydown'),
        text.slice(0, index + 1).trimEnd(),
      ),
      page.keyboard.press(text[index] === ' ' ? 'Space' : text[index]!),
    ]);
    return duration;
  });
  const frames = await page.evaluate(() => window.frameRecorder.stop());
  await page.keyboard.press('Control+A');
  await page.keyboard.press('Delete');
  await goBack(page);
  return [
    { name: 'a key', values, unit: 'ms', target: FRAME_MS },
    { name: 'longest frame while typing', values: [Math.max(...frames)], unit: 'ms', target: 34 },
  ];
}

async function send(bench: Bench): Promise<Measurement[]> {
  const { page, world, url } = bench;
  const other = await bench.freshPage();
  await signIn(other, url, world.friend.email, world.friend.password!);
  await findChatRow(other, world.reader.displayName).click();
  await reload(bench);
  await openChat(page, world.talk);
  await composer(page).click();
  await page.evaluate(() => window.meter.waitUntilIdle());

  const ownMessage: number[] = [];
  const delivered: number[] = [];
  for (let run = 0; run < 15; run += 1) {
    const text = `Hello number ${run}!`;
    await page.keyboard.type(text);
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [arrivedAt, { duration, pressedAt }] = await Promise.all([
      other.evaluate(
        async (text) =>
          performance.timeOrigin + (await window.meter.waitForPaint('[role=log] [data-index]', text)),
        text,
      ),
      page.evaluate(async (text) => {
        const duration = await window.meter.waitForPaint('[role=log] [data-index]', text, 'keydown');
        return { duration, pressedAt: performance.timeOrigin + performance.now() - duration };
      }, text),
      page.keyboard.press('Enter'),
    ]);
    ownMessage.push(duration);
    delivered.push(arrivedAt - pressedAt);
  }
  await goBack(page);
  await other.context().close();
  const [first, ...others] = delivered;
  return [
    { name: 'the own bubble', values: ownMessage, unit: 'ms', target: 25, slowTarget: 40 },
    { name: 'the text at the other person', values: others, unit: 'ms', target: 30, slowTarget: 80 },
    { name: 'the first one, which makes the key', values: [first!], unit: 'ms', target: 150 },
  ];
}

/** All emoji are painted in the same frame, so any of them will do. */
async function panel(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const button = page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' });
  const open = async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(() => window.meter.waitForPaint('.emoji-cell', '', 'click')),
      button.click(),
    ]);
    await page.getByRole('button', { name: 'Клавиатура' }).click();
    return duration;
  };
  const first: number[] = [];
  const again: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    await reload(bench);
    await openChat(page, world.short);
    first.push(await open());
    again.push(await open(), await open());
    await goBack(page);
  }
  return [
    { name: 'the emoji panel, the first time', values: first, unit: 'ms', target: 250 },
    { name: 'the emoji panel again', values: again, unit: 'ms', target: 100 },
  ];
}

/** Letters typed one after another, each with the emoji that is then the first match. */
const EMOJI_QUERY = [
  ['b', '😁'],
  ['o', '🤠'],
  ['o', '👻'],
  ['m', '💥'],
] as const;

async function emojiSearch(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  await openChat(page, world.short);
  await page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).click();
  const field = page.getByPlaceholder('Поиск эмодзи');
  await field.click();
  const values: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    for (const [letter, emoji] of EMOJI_QUERY) {
      await page.evaluate(() => window.meter.waitUntilIdle());
      await page.evaluate(() => window.meter.resetEvents());
      const first = `.emoji-row:first-child > [aria-label="${emoji}"]:first-child`;
      const [duration] = await Promise.all([
        page.evaluate((selector) => window.meter.waitForPaint(selector, '', 'keydown'), first),
        page.keyboard.press(letter),
      ]);
      values.push(duration);
    }
    await field.fill('');
  }
  await goBack(page);
  return [{ name: 'a letter in the emoji search', values, unit: 'ms', target: 34 }];
}

/** Syncs what arrived while the app was closed: time until the list is stable, and the longest task. */
async function catchUp(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  const measure = async (count: number) => {
    await page.goto('about:blank');
    const chats = world.chats.slice(-52, -2);
    world.addMessagesWhileClosed(count, chats);
    await page.goto(`${bench.url}/chats`);
    // Only the visible chats are checked.
    for (const chat of chats.slice(-CHATS_IN_VIEW)) {
      await page.evaluate(
        (text) => window.meter.waitForPaint('[role=button]', text),
        getMessageText(chat, chat.messageCount),
      );
    }
    const still = await page.evaluate(() => window.meter.waitUntilIdle());
    const longestTask = await page.evaluate(() => window.meter.longestTask());
    return { still, longestTask };
  };
  const few = await repeat(3, () => measure(1000));
  const many = await repeat(3, () => measure(5000));
  const slope = (median(many.map((run) => run.still)) - median(few.map((run) => run.still))) / 4000;
  const all = [...few, ...many];
  return [
    {
      name: '1,000 messages came: all in the list',
      values: few.map((run) => run.still),
      unit: 'ms',
      target: 1000,
    },
    {
      name: '5,000 messages came: all in the list',
      values: many.map((run) => run.still),
      unit: 'ms',
      target: 5400,
    },
    { name: 'one message more', values: [slope], unit: 'ms', target: 1 },
    { name: 'longest task meanwhile', values: all.map((run) => run.longestTask), unit: 'ms', target: 50 },
  ];
}

async function scroll(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  // These groups are suggested below the chats.
  for (let opened = 0; opened < 10; opened += 1) {
    const createdBy = world.writer.userId;
    createChat(world.server.core, { kind: 'group', spaceId: LEGACY_SPACE_ID, createdBy, isOpen: 1 });
  }
  await reload(bench);
  const list = await measureScrolling(page, 'body', '[role=button]', 80_000);
  await page.getByText('Вам может быть интересно').waitFor();
  await reload(bench);
  await openChat(page, world.long);
  await page.evaluate(() => window.meter.waitUntilIdle());
  const chat = await measureScrolling(page, '[role=log]', '[data-index]', -150_000);
  await page.getByRole('button', { name: /К последнему сообщению/ }).click(); // the chat reopens at its last position
  await page.getByText(getMessageText(world.long, world.long.messageCount)).last().waitFor();
  await goBack(page);
  return [
    { name: '1,000 chats: 99 of 100 frames', values: [percentile99(list.frames)], unit: 'ms', target: 20 },
    { name: '1,000 chats: frames without rows', values: [list.blank], unit: '%', target: 0 },
    { name: 'a long chat: 99 of 100 frames', values: [percentile99(chat.frames)], unit: 'ms', target: 20 },
    { name: 'a long chat: frames without rows', values: [chat.blank], unit: '%', target: 0 },
  ];
}

async function memory(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  await page.mouse.move(200, 500);
  const client = await page.context().newCDPSession(page);
  const used = async () => {
    await client.send('HeapProfiler.collectGarbage');
    return (await client.send('Runtime.getHeapUsage')).usedSize / 1e6;
  };
  const before = await used();
  for (const chat of world.chats.slice(-52, -2).reverse()) {
    while (!(await findChatRow(page, chat.title).isVisible())) await page.mouse.wheel(0, 300);
    await openChat(page, chat);
    await goBack(page);
  }
  return [{ name: 'grown by 50 chats', values: [(await used()) - before], unit: 'MB', target: 20 }];
}

/** Another user sends a thousand encrypted messages in a row while the page decrypts them. */
async function measureDecryption({ page, world }: Bench) {
  const writer = await AppClient.start(world.clientFile, world.server.url);
  try {
    await writer.signIn(world.friend.email, world.friend.password!);
    const context = await writer.chatWith(world.reader.userId);
    await writer.sendText(context, 'Sealed 0.');
    await page.evaluate(() => window.meter.waitForPaint('[role=button]', 'Sealed 0.'));
    await page.evaluate(() => {
      window.frameRecorder = window.meter.recordFrames();
    });
    await writer.run(async ({ messages }, chat) => {
      for (let number = 1; number <= 1000; number += 1)
        await messages().sendMessage(chat, `Sealed ${number}.`);
    }, context);
    await page.evaluate(() => window.meter.waitForPaint('[role=button]', 'Sealed 1000.'));
    return Math.max(...(await page.evaluate(() => window.frameRecorder.stop())));
  } finally {
    await writer.close();
  }
}

/** Signing in derives a key from the password, which takes a second of CPU time. */
async function keys(bench: Bench): Promise<Measurement[]> {
  const { friend, reader } = bench.world;
  await reload(bench);
  const longestDecryptionFrame = await measureDecryption(bench);
  const signIns = await repeat(5, async () => {
    const page = await bench.freshPage();
    const button = await fillSignIn(page, bench.url, friend.email, friend.password!);
    const [result] = await Promise.all([
      page.evaluate(async (chat) => {
        const duration = await window.meter.waitForPaint('[role=button]', chat, 'click');
        return { duration, longest: Math.max(...window.frameRecorder.stop()) };
      }, reader.displayName),
      button.click(),
    ]);
    await page.context().close();
    return result;
  });
  return [
    {
      name: 'from the password to the chats',
      values: signIns.map(({ duration }) => duration),
      unit: 'ms',
      target: 1000,
    },
    {
      name: 'longest frame meanwhile',
      values: signIns.map(({ longest }) => longest),
      unit: 'ms',
      target: 34,
      slowTarget: 50,
    },
    {
      name: 'the same while 1,000 messages are opened',
      values: [longestDecryptionFrame],
      unit: 'ms',
      target: 34,
    },
  ];
}

export const scenarios: Record<string, (bench: Bench) => Promise<Measurement[]>> = {
  start,
  'cold-start': coldStart,
  open,
  tap,
  type,
  panel,
  'emoji-search': emojiSearch,
  'chat-search': searchInChat,
  vote,
  cards,
  send,
  scroll,
  weight,
  memory,
  keys,
  song,
  photo,
  upload,
  album,
  viewer: browsePhotos,
  editor: editPhoto,
  stickers: animatedStickers,
  'many-stickers': manyStickers,
  forward,
  'group-page': groupPage,
  'space-page': spacePage,
  'hide-space': hideSpace,
  'contact-search': contactSearch,
  wallpaper: dragWallpaper,
  'streamed-reply': streamedReply,
  'bot-thread': chooseThread,
  feed,
  appearance,
  storage,
  'mini-apps': miniApps,
  calls,
  'shared-media': sharedMedia, // leaves photos at the end of the long chat
  'catch-up': catchUp, // last, because it moves other chats to the top of the list
};
