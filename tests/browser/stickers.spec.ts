import { readFileSync } from 'node:fs';
import { expect, type Locator, type Page } from '@playwright/test';
import { callApiAs, sendMessagesAs } from './control.ts';
import { createFriends, signIn } from './people.ts';
import { test } from './test.ts';

test.use({ serviceWorkers: 'allow' });

interface Sticker {
  id: string;
  mime: string;
}

interface Pack {
  id: string;
  stickers: Sticker[];
}

async function findAnimatedSticker(baseURL: string | undefined, username: string): Promise<Sticker> {
  const packs = await callApiAs<Pack[]>(baseURL, username, 'GET', '/stickers/packs/catalog');
  return packs.flatMap(({ stickers }) => stickers).find(({ mime }) => mime === 'application/x-tgsticker')!;
}

const openChat = (page: Page) => page.getByRole('button', { name: /Марина Ветрова/ }).click();

async function expectAnimated(sticker: Locator) {
  await expect(sticker).toBeInViewport();
  const firstFrame = await sticker.screenshot();
  await expect.poll(async () => firstFrame.equals(await sticker.screenshot())).toBe(false);
}

function formatStickerMessage(baseURL: string | undefined, { id, mime }: Sticker) {
  const fileUrl = new URL(`/stickers/file/${id}`, baseURL);
  fileUrl.port = String(Number(fileUrl.port) + 1);
  return ` STICKER1 ${JSON.stringify({ i: id, u: fileUrl.href, w: 512, h: 512, m: mime })}`;
}

test('an animated sticker plays, even offline if it has played before', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const sticker = await findAnimatedSticker(baseURL, marina.username);
  await sendMessagesAs(baseURL, marina.username, igor.username, [formatStickerMessage(baseURL, sticker)]);

  await signIn(page, igor.email, igor.password);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await openChat(page);
  const canvas = page.getByRole('log').locator('canvas');
  await expectAnimated(canvas);
  // Offline mode does not apply to the workers that draw stickers, so this checks the cache as well.
  const isPlayerCached = () =>
    page.evaluate(async () => !!(await caches.match('/vendor/dotlottie-player.wasm')));
  await expect.poll(isPlayerCached).toBe(true);
  await page.context().setOffline(true);
  await page.goto('/chats');
  await openChat(page);
  await expectAnimated(canvas);
});

/** Counts the frames drawn for all stickers within 300 ms. */
async function countDrawnFrames(page: Page): Promise<number> {
  const playerWorkers = page.workers().filter((worker) => worker.url().endsWith('/lottie-worker.js'));
  const frameCounts = playerWorkers.map((worker) =>
    worker.evaluate(async () => {
      const { requestAnimationFrame } = globalThis;
      let frameCount = 0;
      globalThis.requestAnimationFrame = (callback) => {
        frameCount += 1;
        return requestAnimationFrame(callback);
      };
      await new Promise((resolve) => setTimeout(resolve, 300));
      globalThis.requestAnimationFrame = requestAnimationFrame;
      return frameCount;
    }),
  );
  return (await Promise.all(frameCounts)).reduce((sum, frameCount) => sum + frameCount, 0);
}

test('an animated sticker pauses while it is scrolled out of view', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const sticker = await findAnimatedSticker(baseURL, marina.username);
  await sendMessagesAs(baseURL, marina.username, igor.username, [formatStickerMessage(baseURL, sticker)]);
  await signIn(page, igor.email, igor.password);
  await openChat(page);
  const canvas = page.getByRole('log').locator('canvas');
  await expectAnimated(canvas);

  const tallText = Array.from({ length: 12 }, (_, line) => `Строка ${line}`).join('\n');
  await sendMessagesAs(baseURL, marina.username, igor.username, [tallText, tallText, tallText, tallText]);
  await page.getByRole('button', { name: 'К последнему сообщению' }).click();
  await expect(canvas).not.toBeInViewport();
  await expect(canvas).toBeAttached(); // close enough to stay rendered
  await expect.poll(() => countDrawnFrames(page)).toBe(0);
  await canvas.scrollIntoViewIfNeeded();
  await expectAnimated(canvas);
});

test('an animated image plays, and a static one is drawn at its display size', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  const { id } = await callApiAs<Pack>(baseURL, marina.username, 'POST', '/stickers/packs', {
    title: 'Мой набор',
  });
  const addSticker = (file: string) =>
    callApiAs<Sticker>(baseURL, marina.username, 'POST', `/stickers/packs/${id}/stickers`, {
      emojis: '🔥',
      image: readFileSync(file, 'base64'),
    });
  const animatedSticker = await addSticker('assets/reactions/animated/1f525-menu.webp');
  const staticSticker = await addSticker('server/demo/animated/stickers/1-1.webp');
  const messages = [animatedSticker, staticSticker].map((sticker) => formatStickerMessage(baseURL, sticker));
  await sendMessagesAs(baseURL, marina.username, igor.username, messages);

  await signIn(page, igor.email, igor.password);
  await openChat(page);
  await expectAnimated(page.getByRole('log').locator('img'));
  await expect(page.getByRole('log').locator('canvas')).toHaveJSProperty('width', 170);
});
