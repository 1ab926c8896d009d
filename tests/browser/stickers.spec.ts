import { expect, type Page } from '@playwright/test';
import { act, say } from './control.ts';
import { newFriends, signIn } from './people.ts';
import { test } from './test.ts';

test.use({ serviceWorkers: 'allow' });

interface Pack {
  id: string;
  stickers: { id: string; mime: string }[];
}

async function expectMovingSticker(page: Page) {
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  const picture = page.getByRole('log').locator('canvas');
  await expect(picture).toBeInViewport();
  const before = await picture.screenshot();
  await expect.poll(async () => before.equals(await picture.screenshot())).toBe(false);
}

test('an animated sticker moves, after its first time also without a network', async ({ page, baseURL }) => {
  const { igor, marina } = await newFriends(baseURL);
  const packs = await act<Pack[]>(baseURL, marina.username, 'GET', '/stickers/packs/catalog');
  const { id, mime } = packs
    .flatMap(({ stickers }) => stickers)
    .find((sticker) => sticker.mime === 'application/x-tgsticker')!;
  const api = new URL(`/stickers/file/${id}`, baseURL);
  api.port = String(Number(api.port) + 1);
  const sticker = { i: id, u: api.href, w: 512, h: 512, m: mime };
  await say(baseURL, marina.username, igor.username, [` STICKER1 ${JSON.stringify(sticker)}`]);

  await signIn(page, igor.email, igor.password);
  await page.waitForFunction(() => navigator.serviceWorker.controller);
  await expectMovingSticker(page);
  // Being offline does not reach the workers that draw.
  const isKept = () => page.evaluate(async () => !!(await caches.match('/vendor/dotlottie-player.wasm')));
  await expect.poll(isKept).toBe(true);
  await page.context().setOffline(true);
  await page.goto('/chats');
  await expectMovingSticker(page);
});
