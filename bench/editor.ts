import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { createUser } from '../tests/browser/control.ts';
import { sendEncryptedFile } from '../tests/helpers/encrypted-files.ts';
import { signIn, startRecordingFrames } from './page.ts';
import { type Bench, findChatRow, type Measurement, percentile99, repeat } from './steps.ts';

/** Sent as a 12-megapixel photo, the size that cameras take. */
const PHOTO = readFileSync(path.join(import.meta.dirname, '../server/demo/files/rassvet.jpg'));
const PHOTO_DESCRIPTION = {
  name: 'photo.jpg',
  mime: 'image/jpeg',
  kind: 'image',
  width: 4000,
  height: 3000,
} as const;

async function drawWave(page: Page, y: number) {
  await page.mouse.move(500, y);
  await page.mouse.down();
  for (let step = 1; step <= 100; step += 1) {
    await page.mouse.move(500 + step * 2, y + 20 * Math.sin(step / 8));
    await page.waitForTimeout(8);
  }
  await page.mouse.up();
}

/** Crops and blurs a photo, draws on it and finishes editing. */
export async function editPhoto({ url, openFreshPage }: Bench): Promise<Measurement[]> {
  const [writer, reader] = await Promise.all([createUser(url), createUser(url)]);
  await sendEncryptedFile(
    url,
    writer.username,
    reader.userId,
    PHOTO_DESCRIPTION,
    PHOTO.length,
    (start, length) => PHOTO.subarray(start, start + length),
  );
  const page = await openFreshPage();
  const clickButton = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page, url, reader.email, reader.password);
  await findChatRow(page, writer.displayName).click();
  await page.evaluate(() => window.meter.waitForPhotos(1));
  await clickButton('Фото');
  await clickButton('Редактировать');
  await clickButton('Обрезать');
  await page.getByTestId('crop-stage').hover({ position: { x: 4, y: 4 } });
  await page.mouse.down();
  await page.mouse.move(400, 200, { steps: 5 });
  await page.mouse.up();
  await clickButton('Готово');
  await clickButton('Размытие');
  await page.evaluate(() => window.meter.waitUntilIdle());
  await startRecordingFrames(page);
  for (const y of [300, 340, 380]) await drawWave(page, y);
  const blurFrames = await page.evaluate(() => window.frameRecorder.stop());
  await clickButton('Стрелка');
  await drawWave(page, 440);

  const longestFrames: number[] = [];
  const renderTimes = await repeat(5, async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    await startRecordingFrames(page);
    const [duration] = await Promise.all([
      page.evaluate(() => window.meter.waitForPaint('[placeholder="Добавить подпись..."]', '', 'click')),
      clickButton('Готово'),
    ]);
    longestFrames.push(Math.max(...(await page.evaluate(() => window.frameRecorder.stop()))));
    await clickButton('Назад к редактору');
    return duration;
  });
  await page.context().close();
  return [
    { name: 'render an edited 12-megapixel photo', values: renderTimes, unit: 'ms', target: 800 },
    { name: 'longest frame while rendering it', values: longestFrames, unit: 'ms', target: 34 },
    {
      name: 'blur tool: p99 frame time',
      values: [percentile99(blurFrames)],
      unit: 'ms',
      target: 20,
    },
  ];
}
