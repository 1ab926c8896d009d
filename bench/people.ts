/** Large groups and spaces, and the media shared in them. */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { findChat, insertMember } from '../server/api/chats.ts';
import { joinSpace } from '../server/api/membership.ts';
import { createAccount, findAccount } from '../server/core/accounts.ts';
import { sendEncryptedFileTo } from '../tests/helpers/encrypted-files.ts';
import { type Bench, goBack, type Measurement, openChat, percentile99, reload, repeat } from './steps.ts';
import type { World } from './world.ts';

const RUNS = 5;
/**
 * Every name but the first starts with a letter that no other name contains. The first one fills the list
 * before the search.
 */
const NAMES = ['Anna', 'Jerry', 'Zelda', 'Quinn', 'Walt'];
const PHOTO = readFileSync(path.join(import.meta.dirname, '../server/demo/files/zakat.jpg'));

const addPeople = (
  { server: { core } }: World,
  count: number,
  prefix: string,
  onCreated: (id: string) => void,
) =>
  core.db.transaction(() => {
    for (let index = 0; index < count; index += 1) {
      const username = `${prefix}_${index}`;
      const displayName = `${NAMES[Math.floor((index * NAMES.length) / count)]} ${index}`;
      onCreated(createAccount(core, { username, displayName, email: `${username}@example.com` }).id);
    }
  });

export async function groupPage(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { core } = world.server;
  const chat = findChat(core, world.short.id)!;
  addPeople(world, 998, 'member', (id) => insertMember(core, chat, id, 'MEMBER'));
  const measureOpening = async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(() => window.meter.waitForPaint('[role=tab]', 'Участники 1000', 'click')),
      page.getByRole('heading', { name: world.short.title }).click(),
    ]);
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.goBack();
    return duration;
  };
  const first: number[] = [];
  const repeated: number[] = [];
  for (let run = 0; run <= RUNS; run += 1) {
    await reload(bench);
    await openChat(page, world.short);
    const duration = await measureOpening();
    if (run > 0) first.push(duration); // on the first run the device does not know the members yet
    repeated.push(await measureOpening());
    await page.evaluate(() => window.meter.waitUntilIdle());
    await goBack(page);
  }
  return [
    { name: 'the page of a group of 1,000 people', values: first, unit: 'ms', target: 100 },
    { name: 'the same page again', values: repeated, unit: 'ms', target: 100 },
  ];
}

export async function sharedMedia({ page, url, world }: Bench): Promise<Measurement[]> {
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
      world.long.id,
      description,
      PHOTO.length,
      (start, length) => PHOTO.subarray(start, start + length),
    );
  }
  await page.goto(`${url}/chats/${world.long.id}`);
  await page.evaluate(() => window.meter.waitForPhotos(1));
  await page.evaluate(() => window.meter.waitUntilIdle());

  const openTab = async (tab: string, selector: string, text: string) => {
    await page.goto(`${url}/group/details?chatId=${world.long.id}`);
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
    return { duration, longest: Math.max(...(await page.evaluate(() => window.frameRecorder.stop()))) };
  };
  const tiles = await repeat(RUNS, () => openTab('Медиа', '[aria-label="Фото"]', ''));
  const music = await repeat(RUNS, () => openTab('Музыка', '[dir=auto]', 'Здесь будет музыка'));
  return [
    {
      name: 'photos of 10,000 messages',
      values: tiles.map(({ duration }) => duration),
      unit: 'ms',
      target: 150,
    },
    {
      name: 'no music among them',
      values: music.map(({ duration }) => duration),
      unit: 'ms',
      target: 600,
    },
    {
      name: 'longest frame meanwhile',
      values: music.map(({ longest }) => longest),
      unit: 'ms',
      target: 34,
    },
  ];
}

/** Measures how long the first match takes after typing a letter that only its name contains. */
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
        page.evaluate((shown) => window.meter.waitForPaint('[role=button]', shown, 'keydown'), name),
        page.keyboard.press(name[0]!.toLowerCase()),
      ]);
      values.push(duration);
      await field.fill('');
    }
  }
  return values;
}

export async function contactSearch({ page, url, world }: Bench): Promise<Measurement[]> {
  addPeople(world, 2000, 'contact', (id) =>
    world.server.core.db.run(
      'INSERT INTO contacts (ownerId, userId, isImported) VALUES (?, ?, 0)',
      world.reader.userId,
      id,
    ),
  );
  await page.goto(`${url}/contacts`);
  const values = await measureSearch(page, 'Поиск контактов');
  return [{ name: 'a letter in the search of 2,000 contacts', values, unit: 'ms', target: 50 }];
}

export async function spacePage(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { core } = world.server;
  const spaceId = randomUUID();
  core.db.run('INSERT INTO spaces (id, createdAt) VALUES (?, ?)', spaceId, core.clock.iso());
  const join = (id: string) => joinSpace(core, spaceId, findAccount(core, id)!);
  join(world.reader.userId);
  addPeople(world, 999, 'guest', join);
  await reload(bench);
  await page.getByRole('tab', { name: 'Пространство', exact: true }).click();
  const { page: first, people } = await measureSpacePage(page);
  const measurements = await repeat(RUNS, async () => {
    await page.goBack();
    await page.goBack();
    return measureSpacePage(page);
  });
  const letters = await measureSearch(page, 'Поиск пользователей');
  await page.goto(`${bench.url}/chats`);
  await page.getByRole('tab').first().click(); // the chat list remembers the selected space
  await page.evaluate(() => window.meter.waitUntilIdle());
  return [
    { name: 'the page of a space of 1,000 people', values: [first], unit: 'ms', target: 200 },
    {
      name: 'the same page again',
      values: measurements.map((measurement) => measurement.page),
      unit: 'ms',
      target: 100,
    },
    {
      name: 'its list of people',
      values: [people, ...measurements.map((measurement) => measurement.people)],
      unit: 'ms',
      target: 100,
    },
    { name: 'a letter typed over it', values: letters, unit: 'ms', target: 50 },
  ];
}

/** Opens the page of the space from the chat list, then its list of members. */
async function measureSpacePage(page: Page) {
  const measureClick = async (name: string, shown: string) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate((text) => window.meter.waitForPaint('[role=button]', text, 'click'), shown),
      page.getByRole('button', { name }).first().click(),
    ]);
    return duration;
  };
  return {
    page: await measureClick('Пространство', 'Пользователи'),
    people: await measureClick('Пользователи', 'Anna'),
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
    await page.evaluate(() => {
      window.frameRecorder = window.meter.recordFrames();
    });
    for (let step = 1; step <= 200; step += 1) {
      await page.mouse.move(60 + step, 300 + 80 * Math.sin(step / 20));
      await page.waitForTimeout(8);
    }
    const frames = await page.evaluate(() => window.frameRecorder.stop());
    await page.mouse.up();
    return percentile99(frames);
  });
  return [{ name: 'the wallpaper dragged: 99 of 100 frames', values, unit: 'ms', target: 20 }];
}
