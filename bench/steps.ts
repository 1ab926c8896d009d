/** What several scenarios do. */
import { readFileSync } from 'node:fs';
import type { BrowserContext, Locator, Page } from 'playwright-core';
import { newPerson, say } from '../tests/browser/control.ts';
import { signIn } from './page.ts';
import { type SeededChat, textOf, type World } from './world.ts';

export interface Figure {
  name: string;
  values: number[];
  unit: 'ms' | 'KB' | 'MB' | '×' | '%' | '';
  /** The median must not be above it. */
  target: number;
  /** Nor 95 of 100 above this: people remember the slow times. */
  slowTarget?: number;
}

export interface Bench {
  url: string;
  /** Of the built page. */
  folder: string;
  world: World;
  /** The reader's browser, signed in, with everything on the device. */
  context: BrowserContext;
  page: Page;
  /** A browser that nobody has used yet. */
  freshPage(): Promise<Page>;
}

/** For so long a finger stays on what it presses. */
export const PRESS_MS = 70;
/** For so long after a chat was opened the app takes another click for a slip. */
export const DOUBLE_CLICK_GUARD_MS = 700;

export const times = async <T>(count: number, run: (index: number) => Promise<T>): Promise<T[]> => {
  const results: T[] = [];
  for (let index = 0; index < count; index += 1) results.push(await run(index));
  return results;
};
export const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)]!;

/** Milliseconds for the same piece of work on every machine: by it the figures of two machines compare. */
export const fixedWork = async (page: Page) =>
  median(
    await times(15, () =>
      page.evaluate(() => {
        const begun = performance.now();
        let last = 1;
        const next = () => {
          last = (last * 48_271) % 2_147_483_647;
          return last;
        };
        Array.from({ length: 200_000 }, next).sort((a, b) => a - b);
        return performance.now() - begun;
      }),
    ),
  );

export const composer = (page: Page) => page.getByRole('textbox', { name: 'Сообщение' });
/** Other chats may quote the title in their last message. */
export const rowOf = (page: Page, title: string) =>
  page
    .getByRole('button')
    .filter({ has: page.getByText(title, { exact: true }) })
    .first();

export async function reload({ page, url }: Bench) {
  await page.goto(`${url}/chats`);
  const painted = await page.evaluate(() => window.firstRow);
  await page.evaluate(() => window.meter.still());
  return painted;
}

/** From the end of the press on the row to the frame with the newest message. */
export async function openChat(
  page: Page,
  chat: SeededChat,
  press = (row: Locator) => row.click({ delay: PRESS_MS }),
) {
  const row = rowOf(page, chat.title);
  await row.waitFor();
  await page.evaluate(() => window.meter.forgetEvents());
  const [took] = await Promise.all([
    page.evaluate(
      (text) => window.meter.painted('[role=log] [data-index]', text, 'click'),
      textOf(chat, chat.count),
    ),
    press(row),
  ]);
  return took;
}

export async function goBack(page: Page) {
  // A chat that still slides in may take its button away from under the pointer, and the press with it.
  await page.evaluate(() => window.meter.still());
  await page.getByRole('button', { name: 'Назад' }).click();
  await page.getByPlaceholder('Поиск чатов').waitFor();
  await page.evaluate(() => window.meter.still());
  await page.waitForTimeout(DOUBLE_CLICK_GUARD_MS);
}

/** Two new people in windows of their own, each looking at their chat. */
export async function twoInChat({ url, freshPage }: Bench, texts = ['Hello!']): Promise<[Page, Page]> {
  const [writer, reader] = await Promise.all([newPerson(url), newPerson(url)]);
  await say(url, writer.username, reader.username, texts);
  const open = async (person: typeof writer, other: typeof writer) => {
    const page = await freshPage();
    await signIn(page, url, person.email, person.password);
    await rowOf(page, other.displayName).click();
    await composer(page).waitFor();
    await page.evaluate(() => window.meter.still());
    return page;
  };
  return [await open(writer, reader), await open(reader, writer)];
}

/** Moves a list by so many points a frame and looks each time whether there are rows everywhere. */
export async function fling(page: Page, list: string, row: string, distance: number) {
  return page.evaluate(
    async (options) => {
      const element = [...document.querySelectorAll<HTMLElement>(options.list)]
        .flatMap((found) => [found, ...found.querySelectorAll<HTMLElement>('*')])
        .find((found) => found.scrollHeight > found.clientHeight + 1000 && found.clientHeight > 300)!;
      const box = element.getBoundingClientRect();
      const step = Math.sign(options.distance) * 120;
      const { stop } = window.meter.watchFrames();
      let blank = 0;
      let steps = 0;
      for (let moved = 0; moved < Math.abs(options.distance); moved += Math.abs(step)) {
        element.scrollTop += step;
        await new Promise(requestAnimationFrame);
        const places = [0.3, 0.5, 0.7].map((part) => box.top + box.height * part);
        const isCovered = places.some((y) =>
          document.elementsFromPoint(box.left + box.width / 2, y).some((found) => found.closest(options.row)),
        );
        if (!isCovered) blank += 1;
        steps += 1;
      }
      return { frames: stop(), blank: (100 * blank) / steps };
    },
    { list, row, distance },
  );
}

export const slowest = (frames: number[]) =>
  frames.toSorted((a, b) => a - b)[Math.floor(frames.length * 0.99)]!;

/** What the processes of a browser's pages hold in memory. */
export async function memoryOf(page: Page) {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  const pages = processInfo.filter(({ type }) => type === 'renderer');
  const held = pages.map(
    ({ id }) => /^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1],
  );
  return held.reduce((sum, kilobytes) => sum + Number(kilobytes) / 1000, 0);
}
