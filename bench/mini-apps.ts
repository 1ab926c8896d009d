/** Mini apps, the pages that bots open over the app. */
import type { Page } from 'playwright-core';
import { type Bench, type Measurement, repeat } from './steps.ts';
import { getEchoBot } from './world.ts';

const RUNS = 5;

export async function openMiniApps(bench: Bench): Promise<Measurement[]> {
  const { page, url, world } = bench;
  const bot = await getEchoBot(world);
  await page.goto(`${url}/profile/${bot.userId}`);
  const openApp = async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    await page.getByRole('button', { name: 'Приложение' }).click();
  };
  await openApp();
  await page.getByText('Условия использования мини-приложений').waitFor();
  await page.getByRole('button', { name: 'Начать' }).last().click();
  await waitForFirstPaint(page);
  const restoreTimes = await repeat(RUNS, () => measureRestoring(page));
  const openTimes = await repeat(RUNS, async () => {
    await page.getByRole('button', { name: 'Закрыть' }).click();
    await page.locator('iframe').waitFor({ state: 'detached' });
    await openApp();
    const paintedAt = await waitForFirstPaint(page);
    return paintedAt - (await page.evaluate(() => window.meter.waitForEvent('click')));
  });
  await page.getByRole('button', { name: 'Закрыть' }).click();
  return [
    { name: 'first paint of a mini app', values: openTimes, unit: 'ms', target: 250 },
    { name: 'restore a minimised mini app', values: restoreTimes, unit: 'ms', target: 34 },
  ];
}

/** Returns the first paint as a wall-clock time, because the mini app runs in a separate process. */
async function waitForFirstPaint(page: Page) {
  const app = page.frameLocator('iframe').locator('body');
  await app.getByText('Вас зовут').waitFor();
  return app.evaluate(() => {
    const [paint] = performance.getEntriesByName('first-contentful-paint');
    return performance.timeOrigin + paint!.startTime;
  });
}

async function measureRestoring(page: Page) {
  await page.getByRole('button', { name: 'Свернуть' }).last().click();
  await page.evaluate(() => window.meter.waitUntilIdle());
  await page.evaluate(() => window.meter.resetEvents());
  const [duration] = await Promise.all([
    page.evaluate(() => window.meter.waitForPaint('iframe', '', 'click')),
    page.getByRole('button', { name: 'Развернуть мини-приложение' }).click(),
  ]);
  return duration;
}
