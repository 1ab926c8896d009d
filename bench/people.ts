/** Large groups, spaces and contact lists, shared media, and the wallpaper of the user's QR code. */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { findChat, insertMember } from '../server/api/chats.ts';
import { joinSpace } from '../server/api/membership.ts';
import { createAccount, findAccount } from '../server/core/accounts.ts';
import { sendEncryptedFileTo } from '../tests/helpers/encrypted-files.ts';
import { startRecordingFrames } from './page.ts';
import { type Bench, goBack, type Measurement, openChat, percentile99, reload, repeat } from './steps.ts';
import type { World } from './world.ts';

const RUNS = 5;
/**
 * A fifth of the accounts has each name. The first name fills the top of every list; each of the others
 * starts with a letter that no other name contains, so typing that letter finds only the accounts with that
 * name.
 */
const NAMES = ['Anna', 'Jerry', 'Zelda', 'Quinn', 'Walt'];
const PHOTO = readFileSync(path.join(import.meta.dirname, '../server/demo/files/zakat.jpg'));

const createAccounts = (
  { server: { core } }: World,
  count: number,
  prefix: string,
  onCreated: (id: string) => void,
) =>
  core.db.transaction(() => {
    for (let index = 0; index < count; index += 1) {
      const username = `${prefix}_${index}`;
      const nameIndex = Math.floor((index * NAMES.length) / count);
      const displayName = `${NAMES[nameIndex]} ${index}`;
      onCreated(createAccount(core, { username, displayName, email: `${username}@example.com` }).id);
    }
  });

export async function openGroupPage(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { core } = world.server;
  const chat = findChat(core, world.shortChat.id)!;
  // Together with the reader and the writer, the group has 1,000 members.
  createAccounts(world, 998, 'member', (id) => insertMember(core, chat, id, 'MEMBER'));
  const measureOpening = async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(() => window.meter.waitForPaint('[role=tab]', 'Участники 1000', 'click')),
      page.getByRole('heading', { name: world.shortChat.title }).click(),
    ]);
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.goBack();
    return duration;
  };
  const firstTimes: number[] = [];
  const repeatedTimes: number[] = [];
  for (let run = 0; run <= RUNS; run += 1) {
    await reload(bench);
    await openChat(page, world.shortChat);
    const duration = await measureOpening();
    if (run > 0) firstTimes.push(duration); // on the first run, the device does not have the members yet
    repeatedTimes.push(await measureOpening());
    await page.evaluate(() => window.meter.waitUntilIdle());
    await goBack(page);
  }
  return [
    { name: 'page of a group of 1,000 members', values: firstTimes, unit: 'ms', target: 100 },
    { name: 'the same page again', values: repeatedTimes, unit: 'ms', target: 100 },
  ];
}

export async function openSharedMedia({ page, url, world }: Bench): Promise<Measurement[]> {
  const description = {
    name: 'photo.jpg',
    mime: 'image/jpeg',
    kind: 'image',
    width: 1280,
    height: 960,
  } as const;
  for (let index = 0; index < 30; index += 1) {
    await sendEncryptedFileTo(
      url,
      world.writer.username,
      world.longChat.id,
      description,
      PHOTO.length,
      (start, length) => PHOTO.subarray(start, start + length),
    );
  }
  await page.goto(`${url}/chats/${world.longChat.id}`);
  await page.evaluate(() => window.meter.waitForPhotos(1));
  await page.evaluate(() => window.meter.waitUntilIdle());

  const openTab = async (tab: string, selector: string, text: string) => {
    await page.goto(`${url}/group/details?chatId=${world.longChat.id}`);
    await page.getByRole('tab', { name: tab }).waitFor();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => {
      window.meter.resetEvents();
      window.frameRecorder = window.meter.recordFrames();
    });
    const [duration] = await Promise.all([
      page.evaluate((args) => window.meter.waitForPaint(...args, 'click'), [selector, text] as const),
      page.getByRole('tab', { name: tab }).click(),
    ]);
    const frames = await page.evaluate(() => window.frameRecorder.stop());
    return { duration, longestFrame: Math.max(...frames) };
  };
  const photos = await repeat(RUNS, () => openTab('Медиа', '[aria-label="Фото"]', ''));
  const music = await repeat(RUNS, () => openTab('Музыка', '[dir=auto]', 'Здесь будет музыка'));
  return [
    {
      name: 'photos in 10,000 messages',
      values: photos.map(({ duration }) => duration),
      unit: 'ms',
      target: 150,
    },
    {
      name: 'no music in 10,000 messages',
      values: music.map(({ duration }) => duration),
      unit: 'ms',
      target: 600,
    },
    {
      name: 'longest frame while looking for music',
      values: music.map(({ longestFrame }) => longestFrame),
      unit: 'ms',
      target: 34,
    },
  ];
}

/** Types the first letter of each name but the first, and measures how long its first match takes. */
async function measureSearch(page: Page, placeholder: string) {
  await page.evaluate(() => window.meter.waitForPaint('[role=button]', 'Anna'));
  const field = page.getByPlaceholder(placeholder);
  await field.click();
  const values: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    for (const name of NAMES.slice(1)) {
      await page.evaluate(() => window.meter.waitUntilIdle());
      await page.evaluate(() => window.meter.resetEvents());
      const [duration] = await Promise.all([
        page.evaluate((text) => window.meter.waitForPaint('[role=button]', text, 'keydown'), name),
        page.keyboard.press(name[0]!.toLowerCase()),
      ]);
      values.push(duration);
      await field.fill('');
    }
  }
  return values;
}

export async function searchContacts({ page, url, world }: Bench): Promise<Measurement[]> {
  createAccounts(world, 2000, 'contact', (id) =>
    world.server.core.db.run(
      'INSERT INTO contacts (ownerId, userId, isImported) VALUES (?, ?, 0)',
      world.reader.userId,
      id,
    ),
  );
  await page.goto(`${url}/contacts`);
  const values = await measureSearch(page, 'Поиск контактов');
  return [{ name: 'search 2,000 contacts, per letter', values, unit: 'ms', target: 50 }];
}

export async function openSpacePage(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { core } = world.server;
  const spaceId = randomUUID();
  core.db.run('INSERT INTO spaces (id, createdAt) VALUES (?, ?)', spaceId, core.clock.iso());
  const join = (id: string) => joinSpace(core, spaceId, findAccount(core, id)!);
  join(world.reader.userId);
  createAccounts(world, 999, 'guest', join);
  await reload(bench);
  await page.getByRole('tab', { name: 'Пространство', exact: true }).click();
  const firstVisit = await measureSpacePage(page);
  const laterVisits = await repeat(RUNS, async () => {
    await page.goBack();
    await page.goBack();
    return measureSpacePage(page);
  });
  const searchTimes = await measureSearch(page, 'Поиск пользователей');
  await page.goto(`${bench.url}/chats`);
  await page.getByRole('tab').first().click(); // the chat list remembers the selected space
  await page.evaluate(() => window.meter.waitUntilIdle());
  return [
    { name: 'page of a space of 1,000 members', values: [firstVisit.pageMs], unit: 'ms', target: 200 },
    {
      name: 'the same page again',
      values: laterVisits.map(({ pageMs }) => pageMs),
      unit: 'ms',
      target: 100,
    },
    {
      name: 'its member list',
      values: [firstVisit, ...laterVisits].map(({ membersMs }) => membersMs),
      unit: 'ms',
      target: 100,
    },
    { name: 'search its members, per letter', values: searchTimes, unit: 'ms', target: 50 },
  ];
}

/** Opens the space's page from the chat list, then its member list. */
async function measureSpacePage(page: Page) {
  const measureClick = async (name: string, expectedText: string) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate((text) => window.meter.waitForPaint('[role=button]', text, 'click'), expectedText),
      page.getByRole('button', { name }).first().click(),
    ]);
    return duration;
  };
  return {
    pageMs: await measureClick('Пространство', 'Пользователи'),
    membersMs: await measureClick('Пользователи', 'Anna'),
  };
}

export async function dragWallpaper({ page, url }: Bench): Promise<Measurement[]> {
  await page.goto(`${url}/profile`);
  await page.getByRole('button', { name: 'QR-код профиля' }).click();
  await page.getByRole('img', { name: /^QR-код: / }).waitFor();
  await page.evaluate(() => window.meter.waitUntilIdle());
  const values = await repeat(RUNS, async () => {
    await page.mouse.move(60, 300);
    await page.mouse.down();
    await startRecordingFrames(page);
    for (let step = 1; step <= 200; step += 1) {
      await page.mouse.move(60 + step, 300 + 80 * Math.sin(step / 20));
      await page.waitForTimeout(8);
    }
    const frames = await page.evaluate(() => window.frameRecorder.stop());
    await page.mouse.up();
    return percentile99(frames);
  });
  return [{ name: 'drag the wallpaper: p99 frame time', values, unit: 'ms', target: 20 }];
}
