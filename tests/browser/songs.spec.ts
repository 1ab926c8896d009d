import { expect } from '@playwright/test';
import { sendSong } from '../helpers/songs.ts';
import { createFriends, signIn } from './people.ts';
import { test } from './test.ts';

test.use({ serviceWorkers: 'allow' });

const SECONDS = 100;

test('a song plays from its middle while it is still downloading', async ({ page, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendSong(baseURL, marina.username, igor.userId, { name: 'Тишина.wav', seconds: SECONDS });
  await signIn(page, igor.email, igor.password);
  await page.waitForFunction(() => navigator.serviceWorker.controller);

  // Only the ranges that players request arrive, never the whole file.
  let heldRequestCount = 0;
  await page.context().route(/\/storage\//, (route) => {
    if (route.request().headers().range) return route.continue();
    heldRequestCount += 1;
  });
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await page.getByRole('button', { name: 'Слушать: Тишина' }).click();
  const seekSlider = page.getByRole('slider', { name: 'Перемотка' }).last(); // above the chat
  const readPosition = async () => Number(await seekSlider.getAttribute('aria-valuenow'));
  await expect(seekSlider).toHaveAttribute('aria-valuemax', String(SECONDS));
  await expect.poll(readPosition).toBeGreaterThan(0);
  await seekSlider.click(); // jumps to the middle
  await expect.poll(readPosition).toBeGreaterThan(SECONDS / 2 + 1);
  // More than 1 if the download paused for the player and restarted.
  expect(heldRequestCount).toBeGreaterThan(0);
});
