/** Songs, photos and other files. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { newPerson } from '../tests/browser/control.ts';
import { sendEncryptedFile } from '../tests/helpers/encrypted-files.ts';
import { sendSong } from '../tests/helpers/songs.ts';
import { signIn } from './page.ts';
import {
  type Bench,
  composer,
  fling,
  type Measurement,
  measureMemory,
  openChatForTwo,
  rowOf,
  slowest,
  times,
} from './steps.ts';

const PHOTOS = ['zakat', 'noch', 'utro', 'polden', 'sosny'].map((name) =>
  readFileSync(path.join(import.meta.dirname, `../server/demo/files/${name}.jpg`)),
);

/** A 500 MB song that is not on the device. */
export async function song({ url, freshPage }: Bench): Promise<Measurement[]> {
  const [writer, listener] = await Promise.all([newPerson(url), newPerson(url)]);
  await sendSong(url, writer.username, listener.userId, { name: 'Song.wav', seconds: 2835 });
  const pressed: number[] = [];
  const jumped: number[] = [];
  for (let run = 0; run < 3; run += 1) {
    const page = await freshPage();
    const heard = async (click: () => Promise<void>) => {
      await page.evaluate(() => window.meter.forgetEvents());
      const [took] = await Promise.all([page.evaluate(() => window.meter.heard('click')), click()]);
      return took;
    };
    await signIn(page, url, listener.email, listener.password);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await rowOf(page, writer.displayName).click();
    const play = page.getByRole('button', { name: 'Слушать: Song' });
    await play.waitFor();
    await page.waitForTimeout(500); // no user taps a button the moment it appears
    pressed.push(await heard(() => play.click()));
    const track = page.getByRole('slider', { name: 'Перемотка' }).last();
    for (const x of [200, 300, 100]) {
      await page.waitForTimeout(1000);
      jumped.push(await heard(() => track.click({ position: { x, y: 8 } })));
    }
    await page.context().close();
  }
  return [
    { name: 'a song of 500 MB that is not here', values: pressed, unit: 'ms', target: 300 },
    { name: 'a jump in it', values: jumped, unit: 'ms', target: 200 },
  ];
}

const sendButton = (page: Page) => page.getByRole('button', { name: 'Отправить', exact: true });

/** Drops a 12-megapixel photo, the size that phones take, on the chat. */
const dropPhoto = (page: Page, number: number) =>
  composer(page).evaluate(async (field, turn) => {
    const canvas = new OffscreenCanvas(4000, 3000);
    const context = canvas.getContext('2d')!;
    for (let patch = 0; patch < 3000; patch += 1) {
      context.fillStyle = `hsl(${(patch * 7 + turn * 50) % 360}, 60%, 50%)`;
      context.fillRect((patch * 613) % 4000, (patch * 389) % 3000, 400, 300);
    }
    const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
    window.meter.drop(field, new File([photo], `${turn}.jpg`, { type: 'image/jpeg' }));
  }, number);

export async function photo(bench: Bench): Promise<Measurement[]> {
  const [sender, receiver] = await openChatForTwo(bench);
  const values = await times(5, async (run) => {
    await dropPhoto(sender, run);
    await sendButton(sender).waitFor();
    await sender.waitForTimeout(1500); // users look at a photo before they send it
    await sender.evaluate(() => window.meter.forgetEvents());
    const [seenAt, pressedAt] = await Promise.all([
      receiver.evaluate((count) => window.meter.photos(count), run + 1),
      sender.evaluate(() => window.meter.happened('click')),
      sendButton(sender).click(),
    ]);
    return seenAt - pressedAt;
  });
  await Promise.all([sender, receiver].map((page) => page.context().close()));
  return [{ name: 'a photo of 12 megapixels at the other person', values, unit: 'ms', target: 800 }];
}

/**
 * Returns the memory in use after garbage collection in the workers, which would otherwise still hold
 * processed file chunks.
 */
async function held(page: Page) {
  await Promise.all(page.workers().map((worker) => worker.evaluate(() => gc!())));
  return measureMemory(page);
}

export async function upload(bench: Bench): Promise<Measurement[]> {
  const [sender, receiver] = await openChatForTwo(bench);
  await composer(sender).evaluate((field) => {
    const pieces = Array.from({ length: 500 }, (_, index) => new Blob([new Uint8Array(1e6).fill(index)]));
    window.meter.drop(field, new File(pieces, 'Archive.bin'));
  });
  await sendButton(sender).waitFor();
  await sender.evaluate(() => window.meter.still());
  await sender.evaluate(() => gc!()); // creating the file leaves a lot of garbage
  const before = await held(sender);
  await sender.evaluate(() => {
    window.frameWatch = window.meter.watchFrames();
  });
  await sendButton(sender).click();
  let most = before;
  const arrived = receiver.getByRole('log').getByRole('button', { name: 'Archive.bin' }).first();
  for (const end = Date.now() + 300_000; !(await arrived.isVisible()); ) {
    if (Date.now() > end) throw new Error('500 MB did not arrive within five minutes');
    most = Math.max(most, await held(sender));
    await sender.waitForTimeout(200);
  }
  const frames = await sender.evaluate(() => window.frameWatch.stop());
  await Promise.all([sender, receiver].map((page) => page.context().close()));
  return [
    { name: '500 MB sent: longest frame', values: [Math.max(...frames)], unit: 'ms', target: 34 },
    { name: '500 MB sent: the page grows by', values: [most - before], unit: 'MB', target: 100 },
  ];
}

/** Opens a chat with 500 photos as a user who has just signed in. */
export async function openAlbum({ url, freshPage }: Bench): Promise<Page> {
  const [writer, reader] = await Promise.all([newPerson(url), newPerson(url)]);
  for (let sent = 0; sent < 500; sent += 1) {
    const photo = PHOTOS[sent % PHOTOS.length]!;
    const look = {
      name: `${sent}.jpg`,
      mime: 'image/jpeg',
      kind: 'image',
      width: 1280,
      height: 960,
    } as const;
    await sendEncryptedFile(url, writer.username, reader.userId, look, photo.length, (start, length) =>
      photo.subarray(start, start + length),
    );
  }
  const page = await freshPage();
  await signIn(page, url, reader.email, reader.password);
  await rowOf(page, writer.displayName).click();
  await page.evaluate(() => window.meter.photos(1));
  await page.evaluate(() => window.meter.still());
  return page;
}

export async function album(bench: Bench): Promise<Measurement[]> {
  const page = await openAlbum(bench);
  const { frames } = await fling(page, '[role=log]', '[data-index]', -60_000);
  await page.context().close();
  return [{ name: '500 pictures: 99 of 100 frames', values: [slowest(frames)], unit: 'ms', target: 20 }];
}
