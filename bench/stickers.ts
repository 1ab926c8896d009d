import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { gunzipSync } from 'node:zlib';
import type { Page } from 'playwright-core';
import { addSticker, createPack, installPack } from '../server/api/stickers-store.ts';
import { createUser, sendMessagesAs } from '../tests/browser/control.ts';
import { signIn } from './page.ts';
import {
  type Bench,
  findChatRow,
  type Measurement,
  measureMemory,
  measureScrolling,
  percentile99,
} from './steps.ts';

const STICKERS = 24;
const RECORDING_MS = 4000;
const ANIMATION_SECONDS = 10;
/** The browser keeps source images for a few seconds after they were drawn. */
const IMAGE_RELEASE_MS = 12_000;
const STICKER_FOLDER = path.join(import.meta.dirname, '../server/demo/animated/stickers');

/** Scrolls through three packs of a hundred stickers in the panel, and back. */
export async function scrollStickers({ url, world, openFreshPage }: Bench): Promise<Measurement[]> {
  const { core } = world.server;
  const [writer, reader] = await Promise.all([createUser(url), createUser(url)]);
  await sendMessagesAs(url, writer.username, reader.username, ['Hello!']);
  const files = readdirSync(STICKER_FOLDER).map(
    (name) => [name, readFileSync(path.join(STICKER_FOLDER, name))] as const,
  );
  for (const title of ['One', 'Two', 'Three']) {
    const { id: packId } = createPack(core, title, null);
    for (let index = 0; index < 100; index += 1) {
      const [name, bytes] = files[index % files.length]!;
      const mime = name.endsWith('.tgs') ? 'application/x-tgsticker' : 'image/webp';
      await addSticker(core, { packId, width: 512, height: 512, emojis: '⭐', mime }, bytes);
    }
    installPack(core, reader.userId, packId);
  }
  const page = await openFreshPage();
  await signIn(page, url, reader.email, reader.password);
  await findChatRow(page, writer.displayName).click();
  await page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).click();
  await page.getByRole('tab', { name: 'Стикеры' }).click();
  await page.getByRole('button', { name: 'Развернуть' }).click();
  await page.evaluate(() => window.meter.waitUntilIdle());
  const client = await page.context().newCDPSession(page);
  /** Collects garbage first, which the page and its workers otherwise do at any time. */
  const measureRetainedMemory = async () => {
    await client.send('HeapProfiler.collectGarbage');
    await Promise.all(page.workers().map((worker) => worker.evaluate('gc()')));
    await page.waitForTimeout(1000);
    return measureMemory(page);
  };
  const memoryBefore = await measureRetainedMemory();
  for (const distance of [8000, -8000]) await measureScrolling(page, 'body', '[role=button]', distance);
  await page.waitForTimeout(IMAGE_RELEASE_MS);
  const growth = (await measureRetainedMemory()) - memoryBefore;
  await page.context().close();
  return [{ name: 'scroll 300 stickers: memory growth', values: [growth], unit: 'MB', target: 60 }];
}

/** Creates a pack whose stickers all fit into the window and stay animated while they are measured. */
async function createAnimatedPack({ core }: Bench['world']['server']): Promise<string> {
  const { id: packId } = createPack(core, 'Движение', null);
  const files = readdirSync(STICKER_FOLDER).filter((name) => name.endsWith('.tgs'));
  for (let index = 0; index < STICKERS; index += 1) {
    const file = readFileSync(path.join(STICKER_FOLDER, files[index % files.length]!));
    const animation = JSON.parse(gunzipSync(file).toString());
    const frameCount = animation.op - animation.ip;
    const slowed = { ...animation, fr: frameCount / ANIMATION_SECONDS }; // `fr` is the frame rate
    const sticker = { packId, width: 512, height: 512, emojis: '⭐', mime: 'application/x-tgsticker' };
    await addSticker(core, sticker, Buffer.from(JSON.stringify(slowed)));
  }
  return packId;
}

export async function animateStickers({ page, url, world }: Bench): Promise<Measurement[]> {
  await page.goto(`${url}/stickers/pack/${await createAnimatedPack(world.server)}`);
  return measureStickerFrames(page);
}

/** Measures the frames of the page and of the workers that draw its stickers. */
export async function measureStickerFrames(page: Page): Promise<Measurement[]> {
  await page.waitForFunction((count) => document.querySelectorAll('canvas').length === count, STICKERS);
  await page.waitForTimeout(1000);
  const workers = page.workers().filter((worker) => worker.url().endsWith('/lottie-worker.js'));
  const [pageFrames, ...workerGaps] = await Promise.all([
    page.evaluate(async (durationMs) => {
      const { stop } = window.meter.recordFrames();
      await new Promise((resolve) => setTimeout(resolve, durationMs));
      return stop();
    }, RECORDING_MS),
    ...workers.map((worker) =>
      worker.evaluate(async (durationMs) => {
        const drawnAt = new Map<object, number>();
        const gaps: number[] = [];
        const context = OffscreenCanvasRenderingContext2D.prototype;
        const { putImageData } = context;
        context.putImageData = function (this: object, ...args: unknown[]) {
          const now = performance.now();
          const lastDrawnAt = drawnAt.get(this);
          if (lastDrawnAt) gaps.push(now - lastDrawnAt);
          drawnAt.set(this, now);
          Reflect.apply(putImageData, this, args);
        };
        await new Promise((resolve) => setTimeout(resolve, durationMs));
        return gaps;
      }, RECORDING_MS),
    ),
  ]);
  return [
    {
      name: '24 stickers: p99 frame time of the page',
      values: [percentile99(pageFrames)],
      unit: 'ms',
      target: 20,
    },
    { name: '24 stickers: time between their frames', values: workerGaps.flat(), unit: 'ms', target: 34 },
  ];
}
