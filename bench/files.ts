/** Songs, photos and other files. */
import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { createUser } from '../tests/browser/control.ts';
import { sendEncryptedFile } from '../tests/helpers/encrypted-files.ts';
import { sendSong } from '../tests/helpers/songs.ts';
import { signIn, startRecordingFrames } from './page.ts';
import {
  type Bench,
  composer,
  findChatRow,
  type Measurement,
  measureMemory,
  measureScrolling,
  openChatForTwo,
  percentile99,
  repeat,
} from './steps.ts';

const PHOTOS = ['zakat', 'noch', 'utro', 'polden', 'sosny'].map((name) =>
  readFileSync(path.join(import.meta.dirname, `../server/demo/files/${name}.jpg`)),
);

/** Plays a 500 MB song that is not on the device, and seeks in it. */
export async function playSong({ url, openFreshPage }: Bench): Promise<Measurement[]> {
  const [writer, listener] = await Promise.all([createUser(url), createUser(url)]);
  await sendSong(url, writer.username, listener.userId, { name: 'Song.wav', seconds: 2835 }); // 500 MB
  const startTimes: number[] = [];
  const seekTimes: number[] = [];
  for (let run = 0; run < 3; run += 1) {
    const page = await openFreshPage();
    const measureTimeToSound = async (click: () => Promise<void>) => {
      await page.evaluate(() => window.meter.resetEvents());
      const [duration] = await Promise.all([
        page.evaluate(() => window.meter.waitForSound('click')),
        click(),
      ]);
      return duration;
    };
    await signIn(page, url, listener.email, listener.password);
    await page.waitForFunction(() => navigator.serviceWorker.controller);
    await findChatRow(page, writer.displayName).click();
    const playButton = page.getByRole('button', { name: 'Слушать: Song' });
    await playButton.waitFor();
    await page.waitForTimeout(500); // no user taps a button the moment it appears
    startTimes.push(await measureTimeToSound(() => playButton.click()));
    const seekBar = page.getByRole('slider', { name: 'Перемотка' }).last();
    for (const x of [200, 300, 100]) {
      await page.waitForTimeout(1000);
      seekTimes.push(await measureTimeToSound(() => seekBar.click({ position: { x, y: 8 } })));
    }
    await page.context().close();
  }
  return [
    { name: 'play a 500 MB song not on the device', values: startTimes, unit: 'ms', target: 300 },
    { name: 'seek in the song', values: seekTimes, unit: 'ms', target: 200 },
  ];
}

const sendButton = (page: Page) => page.getByRole('button', { name: 'Отправить', exact: true });

/** Drops a 12-megapixel photo, the size that phones take, on the chat. */
const dropPhoto = (page: Page, number: number) =>
  composer(page).evaluate(async (field, photoIndex) => {
    const canvas = new OffscreenCanvas(4000, 3000);
    const context = canvas.getContext('2d')!;
    for (let patch = 0; patch < 3000; patch += 1) {
      context.fillStyle = `hsl(${(patch * 7 + photoIndex * 50) % 360}, 60%, 50%)`;
      context.fillRect((patch * 613) % 4000, (patch * 389) % 3000, 400, 300);
    }
    const photo = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.9 });
    window.meter.dropFile(field, new File([photo], `${photoIndex}.jpg`, { type: 'image/jpeg' }));
  }, number);

export async function sendPhoto(bench: Bench): Promise<Measurement[]> {
  const [sender, receiver] = await openChatForTwo(bench);
  const values = await repeat(5, async (run) => {
    await dropPhoto(sender, run);
    await sendButton(sender).waitFor();
    await sender.waitForTimeout(1500); // users look at a photo before they send it
    await sender.evaluate(() => window.meter.resetEvents());
    const [seenAt, clickedAt] = await Promise.all([
      receiver.evaluate((count) => window.meter.waitForPhotos(count), run + 1),
      sender.evaluate(() => window.meter.waitForEvent('click')),
      sendButton(sender).click(),
    ]);
    return seenAt - clickedAt;
  });
  await Promise.all([sender, receiver].map((page) => page.context().close()));
  return [{ name: 'deliver a 12-megapixel photo', values, unit: 'ms', target: 800 }];
}

/**
 * Returns the memory in use after garbage collection in the workers, which would otherwise still hold
 * processed file chunks.
 */
async function measureRetainedMemory(page: Page) {
  await Promise.all(page.workers().map((worker) => worker.evaluate(() => gc!())));
  return measureMemory(page);
}

export async function sendLargeFile(bench: Bench): Promise<Measurement[]> {
  const [sender, receiver] = await openChatForTwo(bench);
  await composer(sender).evaluate((field) => {
    const chunks = Array.from({ length: 500 }, (_, index) => new Blob([new Uint8Array(1e6).fill(index)]));
    window.meter.dropFile(field, new File(chunks, 'Archive.bin'));
  });
  await sendButton(sender).waitFor();
  await sender.evaluate(() => window.meter.waitUntilIdle());
  await sender.evaluate(() => gc!()); // creating the file leaves a lot of garbage
  const memoryBefore = await measureRetainedMemory(sender);
  await startRecordingFrames(sender);
  await sendButton(sender).click();
  let peakMemory = memoryBefore;
  const receivedFile = receiver.getByRole('log').getByRole('button', { name: 'Archive.bin' }).first();
  const deadline = Date.now() + 300_000;
  while (!(await receivedFile.isVisible())) {
    if (Date.now() > deadline) throw new Error('500 MB did not arrive within five minutes');
    peakMemory = Math.max(peakMemory, await measureRetainedMemory(sender));
    await sender.waitForTimeout(200);
  }
  const frames = await sender.evaluate(() => window.frameRecorder.stop());
  await Promise.all([sender, receiver].map((page) => page.context().close()));
  return [
    { name: 'send 500 MB: longest frame', values: [Math.max(...frames)], unit: 'ms', target: 34 },
    { name: 'send 500 MB: memory growth', values: [peakMemory - memoryBefore], unit: 'MB', target: 100 },
  ];
}

/** Opens a chat with 500 photos as a user who has just signed in. */
export async function openPhotoChat({ url, openFreshPage }: Bench): Promise<Page> {
  const [writer, reader] = await Promise.all([createUser(url), createUser(url)]);
  for (let index = 0; index < 500; index += 1) {
    const photo = PHOTOS[index % PHOTOS.length]!;
    const description = {
      name: `${index}.jpg`,
      mime: 'image/jpeg',
      kind: 'image',
      width: 1280,
      height: 960,
    } as const;
    await sendEncryptedFile(url, writer.username, reader.userId, description, photo.length, (start, length) =>
      photo.subarray(start, start + length),
    );
  }
  const page = await openFreshPage();
  await signIn(page, url, reader.email, reader.password);
  await findChatRow(page, writer.displayName).click();
  await page.evaluate(() => window.meter.waitForPhotos(1));
  await page.evaluate(() => window.meter.waitUntilIdle());
  return page;
}

export async function scrollPhotos(bench: Bench): Promise<Measurement[]> {
  const page = await openPhotoChat(bench);
  const { frames } = await measureScrolling(page, '[role=log]', '[data-index]', -60_000);
  await page.context().close();
  return [
    { name: 'scroll 500 photos: p99 frame time', values: [percentile99(frames)], unit: 'ms', target: 20 },
  ];
}
