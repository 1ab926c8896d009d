import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { createChat } from '../server/api/chats.ts';
import { LEGACY_SPACE_ID } from '../src/model/types/spaces.ts';
import { createFinger } from '../tests/browser/touch.ts';
import { AppClient } from '../tests/helpers/app-client.ts';
import { streamedReply, switchThread } from './bots.ts';
import { makeCalls } from './calls.ts';
import { forward, scrollCards, vote } from './cards.ts';
import { measureDownloadSize } from './download-size.ts';
import { editPhoto } from './editor.ts';
import { browseFeed } from './feed.ts';
import { playSong, scrollPhotos, sendLargeFile, sendPhoto } from './files.ts';
import { openMiniApps } from './mini-apps.ts';
import {
  importDatabase,
  openBrowser,
  prepareSignIn,
  signIn,
  startRecordingFrames,
  VIEWPORT,
} from './page.ts';
import { dragWallpaper, openGroupPage, openSharedMedia, openSpacePage, searchContacts } from './people.ts';
import { searchInChat } from './search.ts';
import { changeAppearance, clearStorage } from './settings.ts';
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
import { animateStickers, scrollStickers } from './stickers.ts';
import { browsePhotos } from './viewer.ts';
import { getMessageText } from './world.ts';

const FRAME_MS = 17;
const RUNS = 5;
const CHATS_IN_VIEW = 8;

/** Returns fifty ordinary chats: the newest ones, except for the short and the long chat. */
const getRecentChats = ({ chats }: Bench['world']) => chats.slice(-52, -2);

async function reloadApp(bench: Bench): Promise<Measurement[]> {
  // Without the first start that the service worker serves, which takes longer.
  const [, ...values] = await repeat(RUNS + 1, () => reload(bench));
  return [{ name: 'first chat rows after a reload', values, unit: 'ms', target: 250, slowTarget: 350 }];
}

/** Also starts the browser, so no code is in memory yet and the service worker has to start as well. */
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
  // Without the first start that the service worker serves, which takes longer.
  const [, ...values] = await repeat(RUNS + 1, async () => {
    await context.close();
    context = await openBrowser(folder);
    const [newPage] = context.pages();
    await newPage!.goto(`${url}/chats`);
    const paintedAt = await newPage!.evaluate(() => window.firstChatRowPaint);
    await waitUntilCached(newPage!);
    return paintedAt;
  });
  await context.close();
  return [{ name: 'first chat rows after a browser start', values, unit: 'ms', target: 1200 }];
}

async function openChats(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const firstTimes: number[] = [];
  const shortTimes: number[] = [];
  const longTimes: number[] = [];
  const repeatedTimes: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    await reload(bench);
    firstTimes.push(await openChat(page, getRecentChats(world).at(-1 - run)!));
    await goBack(page);
    const chats = [world.shortChat, world.longChat];
    if (run % 2 === 1) chats.reverse(); // so that the order makes no difference
    for (const chat of chats) {
      const times = chat === world.longChat ? longTimes : shortTimes;
      times.push(await openChat(page, chat));
      await goBack(page);
    }
    repeatedTimes.push(await openChat(page, world.longChat));
    await goBack(page);
  }
  await page.setViewportSize({ width: 1280, height: 844 });
  const besideListTimes = await repeat(2 * RUNS, async (run) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    return openChat(page, run % 2 ? world.longChat : world.shortChat);
  });
  await page.setViewportSize(VIEWPORT);
  await goBack(page);
  return [
    { name: 'the first chat after a reload', values: firstTimes, unit: 'ms', target: 100 },
    { name: 'a chat of 100 messages', values: shortTimes, unit: 'ms', target: 50 },
    { name: 'a chat of 10,000 messages', values: longTimes, unit: 'ms', target: 50 },
    { name: 'the same chat again', values: repeatedTimes, unit: 'ms', target: 50 },
    { name: 'a chat beside the list in a wide window', values: besideListTimes, unit: 'ms', target: 50 },
    {
      name: 'long chat relative to short chat',
      values: [median(longTimes) / median(shortTimes)],
      unit: '×',
      target: 1.2,
    },
  ];
}

/** Unlike a mouse pointer, a finger does not hover over a row first. */
async function tapChats({ url, world }: Bench): Promise<Measurement[]> {
  const context = await openBrowser('', { hasTouch: true, isMobile: true });
  const page = context.pages()[0]!;
  await importDatabase(page, url, world.device);
  await signIn(page, url, world.reader.email, world.reader.password!);
  const touch = await createFinger(page);
  // Without the first opening of each of the two chats.
  const [, , ...values] = await repeat(2 * RUNS + 2, async (run) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    const duration = await openChat(page, run % 2 ? world.longChat : world.shortChat, async (row) => {
      const { x, y } = (await row.boundingBox())!;
      await touch.hold({ x: x + 150, y: y + 30 }, TAP_MS);
    });
    await page.goBack();
    await page.waitForTimeout(DOUBLE_CLICK_GUARD_MS);
    return duration;
  });
  await context.close();
  return [{ name: 'a chat opened by touch', values, unit: 'ms', target: 100, slowTarget: 100 }];
}

async function typeText(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  await openChat(page, world.longChat);
  await composer(page).click();
  await page.evaluate(() => window.meter.waitUntilIdle());
  const text = 'How fast this is written';
  await startRecordingFrames(page);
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
    { name: 'a typed character', values, unit: 'ms', target: FRAME_MS },
    { name: 'longest frame while typing', values: [Math.max(...frames)], unit: 'ms', target: 34 },
  ];
}

async function sendMessages(bench: Bench): Promise<Measurement[]> {
  const { page, world, url } = bench;
  const friendPage = await bench.openFreshPage();
  await signIn(friendPage, url, world.friend.email, world.friend.password!);
  await findChatRow(friendPage, world.reader.displayName).click();
  await reload(bench);
  await openChat(page, world.friendChat);
  await composer(page).click();
  await page.evaluate(() => window.meter.waitUntilIdle());

  const bubbleTimes: number[] = [];
  const deliveryTimes: number[] = [];
  for (let run = 0; run < 15; run += 1) {
    const text = `Hello number ${run}!`;
    await page.keyboard.type(text);
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [arrivedAt, { duration, pressedAt }] = await Promise.all([
      friendPage.evaluate(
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
    bubbleTimes.push(duration);
    deliveryTimes.push(arrivedAt - pressedAt);
  }
  await goBack(page);
  await friendPage.context().close();
  const [firstDelivery, ...laterDeliveries] = deliveryTimes;
  return [
    { name: "the sender's own message bubble", values: bubbleTimes, unit: 'ms', target: 25, slowTarget: 40 },
    { name: 'delivery to the other user', values: laterDeliveries, unit: 'ms', target: 30, slowTarget: 80 },
    { name: 'first delivery, which creates the key', values: [firstDelivery!], unit: 'ms', target: 150 },
  ];
}

async function openEmojiPanel(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const button = page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' });
  const measureOpening = async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      // Any emoji will do: all of them are painted in the same frame.
      page.evaluate(() => window.meter.waitForPaint('.emoji-cell', '', 'click')),
      button.click(),
    ]);
    await page.getByRole('button', { name: 'Клавиатура' }).click();
    return duration;
  };
  const firstTimes: number[] = [];
  const repeatedTimes: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    await reload(bench);
    await openChat(page, world.shortChat);
    firstTimes.push(await measureOpening());
    repeatedTimes.push(await measureOpening(), await measureOpening());
    await goBack(page);
  }
  return [
    { name: 'the emoji panel, the first time', values: firstTimes, unit: 'ms', target: 250 },
    { name: 'the emoji panel again', values: repeatedTimes, unit: 'ms', target: 100 },
  ];
}

/** Letters typed one after another, each with the emoji that is then the first match. */
const EMOJI_QUERY = [
  ['b', '😁'],
  ['o', '🤠'],
  ['o', '👻'],
  ['m', '💥'],
] as const;

async function searchEmoji(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  await openChat(page, world.shortChat);
  await page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).click();
  const field = page.getByPlaceholder('Поиск эмодзи');
  await field.click();
  const values: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    for (const [letter, emoji] of EMOJI_QUERY) {
      await page.evaluate(() => window.meter.waitUntilIdle());
      await page.evaluate(() => window.meter.resetEvents());
      const firstMatch = `.emoji-row:first-child > [aria-label="${emoji}"]:first-child`;
      const [duration] = await Promise.all([
        page.evaluate((selector) => window.meter.waitForPaint(selector, '', 'keydown'), firstMatch),
        page.keyboard.press(letter),
      ]);
      values.push(duration);
    }
    await field.fill('');
  }
  await goBack(page);
  return [{ name: 'search emoji, per letter', values, unit: 'ms', target: 34 }];
}

const SMALL_CATCH_UP = 1000;
const LARGE_CATCH_UP = 5000;

/** Measures the sync of messages that arrived while the app was closed. */
async function catchUp(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  const measureCatchUp = async (count: number) => {
    await page.goto('about:blank');
    const chats = getRecentChats(world);
    world.addMessagesWhileClosed(count, chats);
    await page.goto(`${bench.url}/chats`);
    // Only the visible chats are checked.
    for (const chat of chats.slice(-CHATS_IN_VIEW)) {
      await page.evaluate(
        (text) => window.meter.waitForPaint('[role=button]', text),
        getMessageText(chat, chat.messageCount),
      );
    }
    const idleAt = await page.evaluate(() => window.meter.waitUntilIdle());
    const longestTask = await page.evaluate(() => window.meter.longestTask());
    return { idleAt, longestTask };
  };
  const smallCatchUps = await repeat(3, () => measureCatchUp(SMALL_CATCH_UP));
  const largeCatchUps = await repeat(3, () => measureCatchUp(LARGE_CATCH_UP));
  const smallTimes = smallCatchUps.map(({ idleAt }) => idleAt);
  const largeTimes = largeCatchUps.map(({ idleAt }) => idleAt);
  const timePerMessage = (median(largeTimes) - median(smallTimes)) / (LARGE_CATCH_UP - SMALL_CATCH_UP);
  const longestTasks = [...smallCatchUps, ...largeCatchUps].map(({ longestTask }) => longestTask);
  return [
    {
      name: 'catch up on 1,000 messages',
      values: smallTimes,
      unit: 'ms',
      target: 1000,
    },
    {
      name: 'catch up on 5,000 messages',
      values: largeTimes,
      unit: 'ms',
      target: 5400,
    },
    { name: 'each additional message', values: [timePerMessage], unit: 'ms', target: 1 },
    { name: 'longest task while catching up', values: longestTasks, unit: 'ms', target: 50 },
  ];
}

async function scrollLists(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  // These groups are suggested below the chats.
  for (let count = 0; count < 10; count += 1) {
    const createdBy = world.writer.userId;
    createChat(world.server.core, { kind: 'group', spaceId: LEGACY_SPACE_ID, createdBy, isOpen: 1 });
  }
  await reload(bench);
  const list = await measureScrolling(page, 'body', '[role=button]', 80_000);
  await page.getByText('Вам может быть интересно').waitFor();
  await reload(bench);
  await openChat(page, world.longChat);
  await page.evaluate(() => window.meter.waitUntilIdle());
  const chat = await measureScrolling(page, '[role=log]', '[data-index]', -150_000);
  // The chat reopens at its last position.
  await page.getByRole('button', { name: /К последнему сообщению/ }).click();
  await page.getByText(getMessageText(world.longChat, world.longChat.messageCount)).last().waitFor();
  await goBack(page);
  return [
    {
      name: 'scroll 1,000 chats: p99 frame time',
      values: [percentile99(list.frames)],
      unit: 'ms',
      target: 20,
    },
    { name: 'scroll 1,000 chats: blank frames', values: [list.blankPercent], unit: '%', target: 0 },
    {
      name: 'scroll a long chat: p99 frame time',
      values: [percentile99(chat.frames)],
      unit: 'ms',
      target: 20,
    },
    { name: 'scroll a long chat: blank frames', values: [chat.blankPercent], unit: '%', target: 0 },
  ];
}

async function measureMemoryGrowth(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  await reload(bench);
  await page.mouse.move(200, 500); // over the list, which the wheel scrolls below
  const client = await page.context().newCDPSession(page);
  const measureHeapMegabytes = async () => {
    await client.send('HeapProfiler.collectGarbage');
    return (await client.send('Runtime.getHeapUsage')).usedSize / 1e6;
  };
  const megabytesBefore = await measureHeapMegabytes();
  for (const chat of getRecentChats(world).reverse()) {
    while (!(await findChatRow(page, chat.title).isVisible())) await page.mouse.wheel(0, 300);
    await openChat(page, chat);
    await goBack(page);
  }
  return [
    {
      name: 'memory growth after opening 50 chats',
      values: [(await measureHeapMegabytes()) - megabytesBefore],
      unit: 'MB',
      target: 20,
    },
  ];
}

/** Returns the longest frame while the page decrypts a thousand messages that another user sends in a row. */
async function measureDecryption({ page, world }: Bench) {
  const writer = await AppClient.start(world.clientFile, world.server.url);
  try {
    await writer.signIn(world.friend.email, world.friend.password!);
    const context = await writer.chatWith(world.reader.userId);
    await writer.sendText(context, 'Encrypted 0.');
    await page.evaluate(() => window.meter.waitForPaint('[role=button]', 'Encrypted 0.'));
    await startRecordingFrames(page);
    await writer.run(async ({ messages }, chat) => {
      for (let number = 1; number <= 1000; number += 1)
        await messages().sendMessage(chat, `Encrypted ${number}.`);
    }, context);
    await page.evaluate(() => window.meter.waitForPaint('[role=button]', 'Encrypted 1000.'));
    return Math.max(...(await page.evaluate(() => window.frameRecorder.stop())));
  } finally {
    await writer.close();
  }
}

/** Signing in derives a key from the password, which takes a second of CPU time. */
async function signInAndDecrypt(bench: Bench): Promise<Measurement[]> {
  const { friend, reader } = bench.world;
  await reload(bench);
  const longestDecryptionFrame = await measureDecryption(bench);
  const signIns = await repeat(5, async () => {
    const page = await bench.openFreshPage();
    const button = await prepareSignIn(page, bench.url, friend.email, friend.password!);
    const [result] = await Promise.all([
      page.evaluate(async (chat) => {
        const duration = await window.meter.waitForPaint('[role=button]', chat, 'click');
        return { duration, longestFrame: Math.max(...window.frameRecorder.stop()) };
      }, reader.displayName),
      button.click(),
    ]);
    await page.context().close();
    return result;
  });
  return [
    {
      name: 'from the sign-in button to the chats',
      values: signIns.map(({ duration }) => duration),
      unit: 'ms',
      target: 1000,
    },
    {
      name: 'longest frame while signing in',
      values: signIns.map(({ longestFrame }) => longestFrame),
      unit: 'ms',
      target: 34,
      slowTarget: 50,
    },
    {
      name: 'longest frame: decrypt 1,000 messages',
      values: [longestDecryptionFrame],
      unit: 'ms',
      target: 34,
    },
  ];
}

export const scenarios: Record<string, (bench: Bench) => Promise<Measurement[]>> = {
  start: reloadApp,
  'cold-start': coldStart,
  open: openChats,
  tap: tapChats,
  type: typeText,
  panel: openEmojiPanel,
  'emoji-search': searchEmoji,
  'chat-search': searchInChat,
  vote,
  cards: scrollCards,
  send: sendMessages,
  scroll: scrollLists,
  weight: measureDownloadSize,
  memory: measureMemoryGrowth,
  keys: signInAndDecrypt,
  song: playSong,
  photo: sendPhoto,
  upload: sendLargeFile,
  album: scrollPhotos,
  viewer: browsePhotos,
  editor: editPhoto,
  stickers: animateStickers,
  'many-stickers': scrollStickers,
  forward,
  'group-page': openGroupPage,
  'space-page': openSpacePage,
  'hide-space': hideSpace,
  'contact-search': searchContacts,
  wallpaper: dragWallpaper,
  'streamed-reply': streamedReply,
  'bot-thread': switchThread,
  feed: browseFeed,
  appearance: changeAppearance,
  storage: clearStorage,
  'mini-apps': openMiniApps,
  calls: makeCalls,
  'shared-media': openSharedMedia, // leaves photos at the end of the long chat
  'catch-up': catchUp, // last, because it moves other chats to the top of the list
};
