/** Large groups and spaces, and the media shared in them. */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { findChat, insertMember } from '../server/api/chats.ts';
import { joinSpace } from '../server/api/membership.ts';
import { createAccount, findAccount } from '../server/core/accounts.ts';
import { sendEncryptedFileTo } from '../tests/helpers/encrypted-files.ts';
import { type Bench, goBack, type Measurement, openChat, reload, slowest, times } from './steps.ts';
import type { World } from './world.ts';

const RUNS = 5;
/**
 * Every name but the first starts with a letter that no other name contains. The first one fills the list
 * before the search.
 */
const NAMES = ['Anna', 'Jerry', 'Zelda', 'Quinn', 'Walt'];
const PHOTO = readFileSync(path.join(import.meta.dirname, '../server/demo/files/zakat.jpg'));

const addPeople = ({ server: { core } }: World, count: number, prefix: string, use: (id: string) => void) =>
  core.db.transaction(() => {
    for (let index = 0; index < count; index += 1) {
      const username = `${prefix}_${index}`;
      const displayName = `${NAMES[Math.floor((index * NAMES.length) / count)]} ${index}`;
      use(createAccount(core, { username, displayName, email: `${username}@example.com` }).id);
    }
  });

export async function groupPage(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { core } = world.server;
  const chat = findChat(core, world.short.id)!;
  addPeople(world, 998, 'member', (id) => insertMember(core, chat, id, 'MEMBER'));
  const look = async () => {
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => window.meter.forgetEvents());
    const [took] = await Promise.all([
      page.evaluate(() => window.meter.painted('[role=tab]', 'Участники 1000', 'click')),
      page.getByRole('heading', { name: world.short.title }).click(),
    ]);
    await page.evaluate(() => window.meter.still());
    await page.goBack();
    return took;
  };
  const first: number[] = [];
  const again: number[] = [];
  for (let run = 0; run <= RUNS; run += 1) {
    await reload(bench);
    await openChat(page, world.short);
    const took = await look();
    if (run > 0) first.push(took); // on the first run the device does not know the members yet
    again.push(await look());
    await page.evaluate(() => window.meter.still());
    await goBack(page);
  }
  return [
    { name: 'the page of a group of 1,000 people', values: first, unit: 'ms', target: 100 },
    { name: 'the same page again', values: again, unit: 'ms', target: 100 },
  ];
}

export async function sharedMedia({ page, url, world }: Bench): Promise<Measurement[]> {
  const look = { name: 'photo.jpg', mime: 'image/jpeg', kind: 'image', width: 1280, height: 960 } as const;
  for (let sent = 0; sent < 30; sent += 1) {
    await sendEncryptedFileTo(
      url,
      world.writer.username,
      world.long.id,
      look,
      PHOTO.length,
      (start, length) => PHOTO.subarray(start, start + length),
    );
  }
  await page.goto(`${url}/chats/${world.long.id}`);
  await page.evaluate(() => window.meter.photos(1));
  await page.evaluate(() => window.meter.still());

  const openTab = async (tab: string, selector: string, text: string) => {
    await page.goto(`${url}/group/details?chatId=${world.long.id}`);
    await page.getByRole('tab', { name: tab }).waitFor();
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => {
      window.meter.forgetEvents();
      window.frameWatch = window.meter.watchFrames();
    });
    const [took] = await Promise.all([
      page.evaluate(([place, shown]) => window.meter.painted(place!, shown!, 'click'), [selector, text]),
      page.getByRole('tab', { name: tab }).click(),
    ]);
    return { took, longest: Math.max(...(await page.evaluate(() => window.frameWatch.stop()))) };
  };
  const tiles = await times(RUNS, () => openTab('Медиа', '[aria-label="Фото"]', ''));
  const music = await times(RUNS, () => openTab('Музыка', '[dir=auto]', 'Здесь будет музыка'));
  return [
    { name: 'photos of 10,000 messages', values: tiles.map(({ took }) => took), unit: 'ms', target: 150 },
    { name: 'no music among them', values: music.map(({ took }) => took), unit: 'ms', target: 600 },
    { name: 'longest frame meanwhile', values: music.map(({ longest }) => longest), unit: 'ms', target: 34 },
  ];
}

/** Measures how long the first match takes after typing a letter that only its name contains. */
async function typeLetters(page: Page, placeholder: string) {
  await page.evaluate(() => window.meter.painted('[role=button]', 'Anna'));
  const field = page.getByPlaceholder(placeholder);
  await field.click();
  const values: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    for (const name of NAMES.slice(1)) {
      await page.evaluate(() => window.meter.still());
      await page.evaluate(() => window.meter.forgetEvents());
      const [took] = await Promise.all([
        page.evaluate((shown) => window.meter.painted('[role=button]', shown, 'keydown'), name),
        page.keyboard.press(name[0]!.toLowerCase()),
      ]);
      values.push(took);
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
  const values = await typeLetters(page, 'Поиск контактов');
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
  const { page: first, people } = await lookAtSpace(page);
  const looks = await times(RUNS, async () => {
    await page.goBack();
    await page.goBack();
    return lookAtSpace(page);
  });
  const letters = await typeLetters(page, 'Поиск пользователей');
  await page.goto(`${bench.url}/chats`);
  await page.getByRole('tab').first().click(); // the chat list remembers the selected space
  await page.evaluate(() => window.meter.still());
  return [
    { name: 'the page of a space of 1,000 people', values: [first], unit: 'ms', target: 200 },
    { name: 'the same page again', values: looks.map((look) => look.page), unit: 'ms', target: 100 },
    {
      name: 'its list of people',
      values: [people, ...looks.map((look) => look.people)],
      unit: 'ms',
      target: 100,
    },
    { name: 'a letter typed over it', values: letters, unit: 'ms', target: 50 },
  ];
}

/** Opens the page of the space from the chat list, then its list of members. */
async function lookAtSpace(page: Page) {
  const press = async (name: string, shown: string) => {
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => window.meter.forgetEvents());
    const [took] = await Promise.all([
      page.evaluate((text) => window.meter.painted('[role=button]', text, 'click'), shown),
      page.getByRole('button', { name }).first().click(),
    ]);
    return took;
  };
  return { page: await press('Пространство', 'Пользователи'), people: await press('Пользователи', 'Anna') };
}

export async function dragWallpaper({ page, url }: Bench): Promise<Measurement[]> {
  await page.goto(`${url}/profile`);
  await page.getByRole('button', { name: 'QR-код профиля' }).click();
  await page.getByRole('img', { name: /^QR-код: / }).waitFor();
  await page.evaluate(() => window.meter.still());
  const values = await times(RUNS, async () => {
    await page.mouse.move(60, 300);
    await page.mouse.down();
    await page.evaluate(() => {
      window.frameWatch = window.meter.watchFrames();
    });
    for (let step = 1; step <= 200; step += 1) {
      await page.mouse.move(60 + step, 300 + 80 * Math.sin(step / 20));
      await page.waitForTimeout(8);
    }
    const frames = await page.evaluate(() => window.frameWatch.stop());
    await page.mouse.up();
    return slowest(frames);
  });
  return [{ name: 'the wallpaper dragged: 99 of 100 frames', values, unit: 'ms', target: 20 }];
}
