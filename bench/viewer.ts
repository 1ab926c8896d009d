import type { Page } from 'playwright-core';
import { openAlbum } from './files.ts';
import { type Bench, type Measurement, slowest, times } from './steps.ts';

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
  for (let notch = 0; notch < Math.abs(notches); notch += 1) {
    await page.mouse.wheel(0, Math.sign(notches) * -120);
    await page.waitForTimeout(30);
  }
}

/** Opens a photo in a chat of 500, then browses the others in the viewer. */
export async function browsePhotos(bench: Bench): Promise<Measurement[]> {
  const page = await openAlbum(bench);
  const last = page.getByRole('log').getByRole('button', { name: 'Фото' }).last();
  const opened = await times(10, async () => {
    const picture = (await last.elementHandle())!; // scrolling to it renders others after it
    await picture.scrollIntoViewIfNeeded();
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => window.meter.forgetEvents());
    const [seenAt, pressedAt] = await Promise.all([
      page.evaluate((viewer) => window.meter.photos(1, viewer), VIEWER),
      page.evaluate(() => window.meter.happened('click')),
      picture.click(),
    ]);
    await page.keyboard.press('Escape');
    return seenAt - pressedAt;
  });

  await last.click();
  await page.evaluate(() => window.meter.still());
  await page.evaluate(() => {
    window.frameWatch = window.meter.watchFrames();
  });
  for (let turn = 0; turn < 15; turn += 1) await drag(page, 300);
  await zoom(page, 5);
  await drag(page, 200);
  await zoom(page, -7);
  for (let turn = 0; turn < 5; turn += 1) await drag(page, -300);
  const frames = await page.evaluate(() => window.frameWatch.stop());
  await page.context().close();
  return [
    { name: 'one of 500 pictures fills the window', values: opened, unit: 'ms', target: 50 },
    { name: 'zoomed, leafed through: 99 of 100 frames', values: [slowest(frames)], unit: 'ms', target: 20 },
  ];
}
