import { readFileSync } from 'node:fs';
import { expect, type Route } from '@playwright/test';
import { sendEncryptedFile } from '../helpers/encrypted-files.ts';
import { createFriends, signIn } from './people.ts';
import { test } from './test.ts';

test.use({ serviceWorkers: 'allow' });

const VIDEO = readFileSync('server/demo/files/ozero.mp4');
const SECONDS = 7;
const NAME = 'Озеро утром.mp4';

test('a video can be played from its middle during the download, then saved and replied to', async ({
  page,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const description = { name: NAME, mime: 'video/mp4', kind: 'video', durationSeconds: SECONDS } as const;
  await sendEncryptedFile(baseURL, marina.username, igor.userId, description, VIDEO.length, (start, length) =>
    VIDEO.subarray(start, start + length),
  );
  await signIn(page, igor.email, igor.password);
  await page.waitForFunction(() => navigator.serviceWorker.controller);

  // Holds back the download of the whole file, but not the ranges that players request.
  const heldRoutes: Route[] = [];
  await page.context().route(/\/storage\//, (route) => {
    if (route.request().headers().range) return route.continue();
    heldRoutes.push(route);
  });
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  // A click in its middle would cancel the download.
  await page.getByRole('button', { name: 'Скачать видео' }).click({ position: { x: 20, y: 20 } });
  const viewer = page.getByRole('dialog', { name: 'Просмотр видео' });
  await viewer.getByRole('button', { name: 'Пауза' }).click();
  await expect(viewer.getByRole('button', { name: 'Воспроизвести' })).toBeVisible();
  await viewer.getByRole('slider', { name: 'Перемотка' }).click(); // jumps to the middle
  await expect(viewer.getByText('0:03')).toBeVisible();

  const downloadStarted = page.waitForEvent('download');
  await viewer.getByRole('button', { name: 'Сохранить видео' }).click();
  expect(heldRoutes).toHaveLength(1);
  await heldRoutes[0]!.continue();
  expect((await downloadStarted).suggestedFilename()).toBe(NAME);

  await viewer.getByRole('textbox', { name: 'Ответ' }).fill('Где это?');
  await viewer.getByRole('button', { name: 'Отправить ответ' }).click();
  await expect(viewer).toBeHidden();
  await expect(page.getByRole('log').getByText('Где это?')).toBeVisible();
});
