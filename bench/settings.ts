/** The appearance and storage settings. */
import type { Page } from 'playwright-core';
import { startRecordingFrames, VIEWPORT } from './page.ts';
import { type Bench, type Measurement, openChat, percentile99, reload, repeat } from './steps.ts';

const RUNS = 5;
const WIDE = { width: 1280, height: 800 };
/** Tall enough for all previews: elements out of view do not count as painted. */
const TALL = { width: 390, height: 1100 };
const CACHED_FILES = 5000;

const openAppearance = async ({ page, url }: Bench) => {
  await page.goto(`${url}/profile/appearance`);
  await page.getByRole('radio', { name: 'Свой цвет' }).waitFor();
  await page.evaluate(() => window.meter.waitUntilIdle());
};

/** Measures how long after the click on a row its page shows this text. */
async function measureClick(page: Page, row: string, selector: string, text: string) {
  await page.evaluate(() => window.meter.waitUntilIdle());
  await page.evaluate(() => window.meter.resetEvents());
  const [duration] = await Promise.all([
    page.evaluate((args) => window.meter.waitForPaint(...args, 'click'), [selector, text] as const),
    page.getByRole('button', { name: row }).click(),
  ]);
  return duration;
}

export async function changeAppearance(bench: Bench): Promise<Measurement[]> {
  const { page, url } = bench;
  await page.setViewportSize(TALL);
  const openTimes = await repeat(RUNS, async () => {
    await page.goto(`${url}/profile`);
    return measureClick(page, 'Интерфейс', '[role=radio]', 'Свой цвет');
  });
  await page.setViewportSize(WIDE);
  // The page moves into the side pane, through the browser's history.
  await page.evaluate(() => window.meter.waitUntilIdle());
  const themeTimes = await measureThemeChange(bench);
  await page.setViewportSize(VIEWPORT);
  const dragFrames = await measureColourDrag(bench);
  return [
    { name: 'the appearance page with its previews', values: openTimes, unit: 'ms', target: 150 },
    { name: 'change the colour theme in a wide window', values: themeTimes, unit: 'ms', target: 100 },
    { name: 'drag in the colour field: p99 frame time', values: dragFrames, unit: 'ms', target: 20 },
  ];
}

/** Measures the time until a grid of points across the screen has its final colours. */
async function measureThemeChange(bench: Bench) {
  const { page, world } = bench;
  await reload(bench);
  await openChat(page, world.shortChat);
  await openAppearance(bench);
  await page.evaluate(() => {
    window.sampleColours = () => {
      const [columns, rows] = [12, 8];
      const elements: (Element | null)[] = [document.body];
      for (let row = 0; row < rows; row += 1) {
        for (let column = 0; column < columns; column += 1) {
          const x = ((column + 0.5) / columns) * innerWidth;
          const y = ((row + 0.5) / rows) * innerHeight;
          elements.push(document.elementFromPoint(x, y));
        }
      }
      return elements
        .map((element) => element && getComputedStyle(element))
        .map((style) => `${style?.color} ${style?.backgroundColor} ${style?.fill}`)
        .join();
    };
  });
  const selectTheme = async (theme: string, finalColours?: string) => {
    const option = page.getByRole('radio', { name: theme });
    await option.scrollIntoViewIfNeeded();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(async (colours) => {
        const clickedAt = await window.meter.waitForEvent('click');
        while (colours && window.sampleColours() !== colours) await new Promise(requestAnimationFrame);
        return performance.timeOrigin + performance.now() - clickedAt;
      }, finalColours),
      option.click(),
    ]);
    await page.evaluate(() => window.meter.waitUntilIdle());
    return { duration, colours: await page.evaluate(() => window.sampleColours()) };
  };
  const { colours: oceanColours } = await selectTheme('Океан');
  const values = await repeat(RUNS, async () => {
    await selectTheme('Классическая');
    return (await selectTheme('Океан', oceanColours)).duration;
  });
  await selectTheme('Классическая');
  return values;
}

async function measureColourDrag(bench: Bench) {
  const { page } = bench;
  await openAppearance(bench);
  await page.getByRole('radio', { name: 'Свой цвет' }).click();
  const field = page.getByLabel('Насыщенность и яркость');
  await field.waitFor();
  await page.evaluate(() => window.meter.waitUntilIdle());
  const { x, y, width, height } = (await field.boundingBox())!;
  const values = await repeat(RUNS, async () => {
    await page.mouse.move(x + 10, y + height / 2);
    await page.mouse.down();
    await startRecordingFrames(page);
    for (let step = 1; step <= 200; step += 1) {
      const angle = step / 20;
      await page.mouse.move(x + (width * step) / 200, y + (height / 2) * (1 + Math.sin(angle)));
      await page.waitForTimeout(8);
    }
    const frames = await page.evaluate(() => window.frameRecorder.stop());
    await page.mouse.up();
    return percentile99(frames);
  });
  await page.getByRole('button', { name: 'Отмена' }).click();
  return values;
}

export async function clearStorage({ page, url }: Bench): Promise<Measurement[]> {
  const openTimes: number[] = [];
  const longestFrames = await repeat(3, async () => {
    await page.goto(`${url}/profile`);
    await page.evaluate(cacheFiles, CACHED_FILES);
    await page.goto(`${url}/profile`);
    openTimes.push(await measureClick(page, 'Память устройства', '[role=checkbox]', 'Фото'));
    await page.evaluate(() => window.meter.waitUntilIdle());
    const clearButton = page.getByRole('button', { name: /^Очистить кэш/ });
    await clearButton.click();
    await startRecordingFrames(page);
    await clearButton.last().click(); // confirms
    await page.getByText('Кэш пуст').waitFor({ timeout: 120_000 });
    return Math.max(...(await page.evaluate(() => window.frameRecorder.stop())));
  });
  return [
    { name: 'sizes of 5,000 cached files', values: openTimes, unit: 'ms', target: 150 },
    { name: 'longest frame while clearing them', values: longestFrames, unit: 'ms', target: 34 },
  ];
}

/** Fills the cache as if the user had viewed this many photos. Runs in the page. */
async function cacheFiles(count: number) {
  const root = await navigator.storage.getDirectory();
  const files = await root.getDirectoryHandle('kestrup-files', { create: true });
  const folder = await files.getDirectoryHandle('attachments', { create: true });
  const names = Array.from({ length: count }, (_, index) => `${crypto.randomUUID()}-photo-${index}.jpg`);
  for (let start = 0; start < count; start += 100) {
    const batch = names.slice(start, start + 100);
    await Promise.all(batch.map((name) => folder.getFileHandle(name, { create: true })));
  }
  const db = await new Promise<IDBDatabase>((resolve, reject) => {
    const request = indexedDB.open('kestrup');
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
  const transaction = db.transaction('stored-files', 'readwrite');
  const records = transaction.objectStore('stored-files');
  for (const name of names) records.put({ size: 100_000, changedAt: Date.now() }, `attachments/${name}`);
  await new Promise((resolve, reject) => {
    transaction.oncomplete = resolve;
    transaction.onerror = reject;
  });
  db.close();
}

declare global {
  interface Window {
    sampleColours(): string;
  }
}
