import type { Page } from 'playwright-core';
import { openPhotoChat } from './files.ts';
import { startRecordingFrames } from './page.ts';
import { type Bench, type Measurement, percentile99, repeat } from './steps.ts';

const VIEWER = '[role=dialog]';

async function drag(page: Page, distance: number) {
  await page.mouse.move(640, 350);
  await page.mouse.down();
  for (let step = 1; step <= 12; step += 1) {
    await page.mouse.move(640 + (distance * step) / 12, 350);
    await page.waitForTimeout(10);
  }
  await page.mouse.up();
  await page.waitForTimeout(400);
}

async function zoom(page: Page, notches: number) {
  for (let step = 0; step < Math.abs(notches); step += 1) {
    await page.mouse.wheel(0, Math.sign(notches) * -120);
    await page.waitForTimeout(30);
  }
}

/** Opens a photo in a chat of 500, then browses the others in the viewer. */
export async function browsePhotos(bench: Bench): Promise<Measurement[]> {
  const page = await openPhotoChat(bench);
  const lastPhoto = page.getByRole('log').getByRole('button', { name: 'Фото' }).last();
  const openTimes = await repeat(10, async () => {
    // Scrolling to the photo renders newer ones, which `lastPhoto` would find from then on.
    const photo = (await lastPhoto.elementHandle())!;
    await photo.scrollIntoViewIfNeeded();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [seenAt, clickedAt] = await Promise.all([
      page.evaluate((viewer) => window.meter.waitForPhotos(1, viewer), VIEWER),
      page.evaluate(() => window.meter.waitForEvent('click')),
      photo.click(),
    ]);
    await page.keyboard.press('Escape');
    return seenAt - clickedAt;
  });

  await lastPhoto.click();
  await page.evaluate(() => window.meter.waitUntilIdle());
  await startRecordingFrames(page);
  for (let count = 0; count < 15; count += 1) await drag(page, 300);
  await zoom(page, 5);
  await drag(page, 200);
  await zoom(page, -7);
  for (let count = 0; count < 5; count += 1) await drag(page, -300);
  const frames = await page.evaluate(() => window.frameRecorder.stop());
  await page.context().close();
  return [
    { name: 'open one of 500 photos', values: openTimes, unit: 'ms', target: 50 },
    {
      name: 'zoom and browse: p99 frame time',
      values: [percentile99(frames)],
      unit: 'ms',
      target: 20,
    },
  ];
}
