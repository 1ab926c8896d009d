/** The appearance and storage settings. */
import type { Page } from 'playwright-core';
import { type Bench, type Measurement, openChat, reload, slowest, times } from './steps.ts';

const RUNS = 5;
const PHONE = { width: 390, height: 844 };
const WIDE = { width: 1280, height: 800 };
/** Tall enough for all previews: elements out of view do not count as painted. */
const TALL = { width: 390, height: 1100 };
const CACHED_FILES = 5000;

const openAppearance = async ({ page, url }: Bench) => {
  await page.goto(`${url}/profile/appearance`);
  await page.getByRole('radio', { name: 'Свой цвет' }).waitFor();
  await page.evaluate(() => window.meter.still());
};

/** Measures how long after the click on a row its page shows this text. */
async function timePress(page: Page, row: string, selector: string, text: string) {
  await page.evaluate(() => window.meter.still());
  await page.evaluate(() => window.meter.forgetEvents());
  const [took] = await Promise.all([
    page.evaluate(([place, words]) => window.meter.painted(place!, words!, 'click'), [selector, text]),
    page.getByRole('button', { name: row }).click(),
  ]);
  return took;
}

export async function appearance(bench: Bench): Promise<Measurement[]> {
  const { page, url } = bench;
  await page.setViewportSize(TALL);
  const opened = await times(RUNS, async () => {
    await page.goto(`${url}/profile`);
    return timePress(page, 'Интерфейс', '[role=radio]', 'Свой цвет');
  });
  await page.setViewportSize(WIDE);
  await page.evaluate(() => window.meter.still()); // the page moves into the side pane, through the browser's history
  const recoloured = await chooseColours(bench);
  await page.setViewportSize(PHONE);
  const dragged = await dragColour(bench);
  return [
    { name: 'the appearance page with its previews', values: opened, unit: 'ms', target: 150 },
    { name: 'another colour theme on a wide window', values: recoloured, unit: 'ms', target: 100 },
    { name: 'the colour field: 99 of 100 frames', values: dragged, unit: 'ms', target: 20 },
  ];
}

/** Measures the time until a grid of points across the screen has its final colours. */
async function chooseColours(bench: Bench) {
  const { page, world } = bench;
  await reload(bench);
  await openChat(page, world.short);
  await openAppearance(bench);
  await page.evaluate(() => {
    window.coloursInView = () => {
      const places = Array.from({ length: 96 }, (_, index) => [
        (index % 12) + 0.5,
        Math.floor(index / 12) + 0.5,
      ]);
      const found = places.map(([x, y]) =>
        document.elementFromPoint((x! * innerWidth) / 12, (y! * innerHeight) / 8),
      );
      return [document.body, ...found]
        .map((element) => element && getComputedStyle(element))
        .map((style) => `${style?.color} ${style?.backgroundColor} ${style?.fill}`)
        .join();
    };
  });
  const choose = async (theme: string, final?: string) => {
    const option = page.getByRole('radio', { name: theme });
    await option.scrollIntoViewIfNeeded();
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => window.meter.forgetEvents());
    const [took] = await Promise.all([
      page.evaluate(async (colours) => {
        const pressedAt = await window.meter.happened('click');
        while (colours && window.coloursInView() !== colours) await new Promise(requestAnimationFrame);
        return performance.timeOrigin + performance.now() - pressedAt;
      }, final),
      option.click(),
    ]);
    await page.evaluate(() => window.meter.still());
    return { took, colours: await page.evaluate(() => window.coloursInView()) };
  };
  const { colours } = await choose('Океан');
  const values = await times(RUNS, async () => {
    await choose('Классическая');
    return (await choose('Океан', colours)).took;
  });
  await choose('Классическая');
  return values;
}

async function dragColour(bench: Bench) {
  const { page } = bench;
  await openAppearance(bench);
  await page.getByRole('radio', { name: 'Свой цвет' }).click();
  const field = page.getByLabel('Насыщенность и яркость');
  await field.waitFor();
  await page.evaluate(() => window.meter.still());
  const { x, y, width, height } = (await field.boundingBox())!;
  const values = await times(RUNS, async () => {
    await page.mouse.move(x + 10, y + height / 2);
    await page.mouse.down();
    await page.evaluate(() => {
      window.frameWatch = window.meter.watchFrames();
    });
    for (let step = 1; step <= 200; step += 1) {
      const turn = step / 20;
      await page.mouse.move(x + (width * step) / 200, y + (height / 2) * (1 + Math.sin(turn)));
      await page.waitForTimeout(8);
    }
    const frames = await page.evaluate(() => window.frameWatch.stop());
    await page.mouse.up();
    return slowest(frames);
  });
  await page.getByRole('button', { name: 'Отмена' }).click();
  return values;
}

export async function storage({ page, url }: Bench): Promise<Measurement[]> {
  const opened: number[] = [];
  const cleared = await times(3, async () => {
    await page.goto(`${url}/profile`);
    await page.evaluate(cacheFiles, CACHED_FILES);
    await page.goto(`${url}/profile`);
    opened.push(await timePress(page, 'Память устройства', '[role=checkbox]', 'Фото'));
    await page.evaluate(() => window.meter.still());
    const clear = page.getByRole('button', { name: /^Очистить кэш/ });
    await clear.click();
    await page.evaluate(() => {
      window.frameWatch = window.meter.watchFrames();
    });
    await clear.last().click();
    await page.getByText('Кэш пуст').waitFor({ timeout: 120_000 });
    return Math.max(...(await page.evaluate(() => window.frameWatch.stop())));
  });
  return [
    { name: 'the sizes of 5,000 cached files', values: opened, unit: 'ms', target: 150 },
    { name: 'longest frame while they are cleared', values: cleared, unit: 'ms', target: 34 },
  ];
}

/** Creates as many cached files as if the user had viewed that many photos. Runs in the page. */
async function cacheFiles(count: number) {
  const root = await navigator.storage.getDirectory();
  const files = await root.getDirectoryHandle('kestrup-files', { create: true });
  const folder = await files.getDirectoryHandle('attachments', { create: true });
  const names = Array.from({ length: count }, (_, index) => `${crypto.randomUUID()}-photo-${index}.jpg`);
  for (let begun = 0; begun < count; begun += 100) {
    const some = names.slice(begun, begun + 100);
    await Promise.all(some.map((name) => folder.getFileHandle(name, { create: true })));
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
    coloursInView(): string;
  }
}
