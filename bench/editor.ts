import { readFileSync } from 'node:fs';
import path from 'node:path';
import type { Page } from 'playwright-core';
import { newPerson } from '../tests/browser/control.ts';
import { sendEncryptedFile } from '../tests/helpers/encrypted-files.ts';
import { signIn } from './page.ts';
import { type Bench, type Measurement, rowOf, slowest, times } from './steps.ts';

/** Sent as a 12-megapixel photo, the size that cameras take. */
const PHOTO = readFileSync(path.join(import.meta.dirname, '../server/demo/files/rassvet.jpg'));
const LOOK = { name: 'photo.jpg', mime: 'image/jpeg', kind: 'image', width: 4000, height: 3000 } as const;

async function draw(page: Page, fromY: number) {
  await page.mouse.move(500, fromY);
  await page.mouse.down();
  for (let step = 1; step <= 100; step += 1) {
    await page.mouse.move(500 + step * 2, fromY + 20 * Math.sin(step / 8));
    await page.waitForTimeout(8);
  }
  await page.mouse.up();
}

const watchFrames = (page: Page) =>
  page.evaluate(() => {
    window.frameWatch = window.meter.watchFrames();
  });

/** Crops and blurs a photo, draws on it and finishes editing. */
export async function editPhoto({ url, freshPage }: Bench): Promise<Measurement[]> {
  const [writer, reader] = await Promise.all([newPerson(url), newPerson(url)]);
  await sendEncryptedFile(url, writer.username, reader.userId, LOOK, PHOTO.length, (start, length) =>
    PHOTO.subarray(start, start + length),
  );
  const page = await freshPage();
  const press = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await signIn(page, url, reader.email, reader.password);
  await rowOf(page, writer.displayName).click();
  await page.evaluate(() => window.meter.photos(1));
  await press('Фото');
  await press('Редактировать');
  await press('Обрезать');
  await page.getByTestId('crop-stage').hover({ position: { x: 4, y: 4 } });
  await page.mouse.down();
  await page.mouse.move(400, 200, { steps: 5 });
  await page.mouse.up();
  await press('Готово');
  await press('Размытие');
  await page.evaluate(() => window.meter.still());
  await watchFrames(page);
  for (const y of [300, 340, 380]) await draw(page, y);
  const blurred = await page.evaluate(() => window.frameWatch.stop());
  await press('Стрелка');
  await draw(page, 440);

  const longest: number[] = [];
  const finished = await times(5, async () => {
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => window.meter.forgetEvents());
    await watchFrames(page);
    const [took] = await Promise.all([
      page.evaluate(() => window.meter.painted('[placeholder="Добавить подпись..."]', '', 'click')),
      press('Готово'),
    ]);
    longest.push(Math.max(...(await page.evaluate(() => window.frameWatch.stop()))));
    await press('Назад к редактору');
    return took;
  });
  await page.context().close();
  return [
    { name: 'an edited photo of 12 megapixels', values: finished, unit: 'ms', target: 800 },
    { name: 'longest frame meanwhile', values: longest, unit: 'ms', target: 34 },
    { name: 'the blur tool on it: 99 of 100 frames', values: [slowest(blurred)], unit: 'ms', target: 20 },
  ];
}
