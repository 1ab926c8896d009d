/** Steps shared by several scenarios. */
import { readFileSync } from 'node:fs';
import type { Locator, Page } from 'playwright-core';
import { createUser, sendMessagesAs } from '../tests/browser/control.ts';
import { signIn } from './page.ts';
import { getMessageText, type SeededChat, type World } from './world.ts';

export interface Measurement {
  /** At most 43 characters, the width of its column. */
  name: string;
  values: number[];
  unit: 'ms' | 'KB' | 'MB' | '×' | '%' | '';
  /** Upper limit for the median. */
  target: number;
  /** Upper limit for the 95th percentile: users remember the slow times. */
  slowTarget?: number;
}

export interface Bench {
  url: string;
  /** The folder of the built web app. */
  buildFolder: string;
  world: World;
  /** Page of the reader, who is signed in and has all data on the device. */
  page: Page;
  /** Opens a page in a new, unused browser. */
  openFreshPage(): Promise<Page>;
}

/** How long a finger stays down during a tap. */
export const TAP_MS = 70;
/** For this long after a chat was opened, the app ignores another click as accidental. */
export const DOUBLE_CLICK_GUARD_MS = 700;

export const repeat = async <T>(count: number, run: (index: number) => Promise<T>): Promise<T[]> => {
  const results: T[] = [];
  for (let index = 0; index < count; index += 1) results.push(await run(index));
  return results;
};

/** Returns the value at this fraction of the sorted values, from 0 up to 1. */
export const percentile = (values: number[], fraction: number) =>
  values.toSorted((a, b) => a - b)[Math.floor(values.length * fraction)]!;
export const median = (values: number[]) => percentile(values, 0.5);
export const percentile99 = (values: number[]) => percentile(values, 0.99);

/** Returns how many milliseconds a fixed workload takes, to compare results between machines. */
export const measureReferenceWorkload = async (page: Page) =>
  median(
    await repeat(15, () =>
      page.evaluate(() => {
        const startedAt = performance.now();
        let pseudoRandom = 1;
        const getNextNumber = () => {
          pseudoRandom = (pseudoRandom * 48_271) % 2_147_483_647;
          return pseudoRandom;
        };
        Array.from({ length: 200_000 }, getNextNumber).sort((a, b) => a - b);
        return performance.now() - startedAt;
      }),
    ),
  );

export const composer = (page: Page) => page.getByRole('textbox', { name: 'Сообщение' });
/** Returns the first match, since other chats may quote the title in their last message. */
export const findChatRow = (page: Page, title: string) =>
  page
    .getByRole('button')
    .filter({ has: page.getByText(title, { exact: true }) })
    .first();

/** Reloads the app, and returns after how long the first chat row was painted. */
export async function reload({ page, url }: Bench) {
  await page.goto(`${url}/chats`);
  const paintedAt = await page.evaluate(() => window.firstChatRowPaint);
  await page.evaluate(() => window.meter.waitUntilIdle());
  return paintedAt;
}

/** Opens a chat, and measures from the end of the click on its row to the frame with its newest message. */
export async function openChat(
  page: Page,
  chat: SeededChat,
  openRow = (row: Locator) => row.click({ delay: TAP_MS }),
) {
  const row = findChatRow(page, chat.title);
  await row.waitFor();
  await page.evaluate(() => window.meter.resetEvents());
  const [duration] = await Promise.all([
    page.evaluate(
      (text) => window.meter.waitForPaint('[role=log] [data-index]', text, 'click'),
      getMessageText(chat, chat.messageCount),
    ),
    openRow(row),
  ]);
  return duration;
}

export async function goBack(page: Page) {
  // A chat that is still sliding in could move the button away from under the pointer, and the click would
  // miss.
  await page.evaluate(() => window.meter.waitUntilIdle());
  await page.getByRole('button', { name: 'Назад' }).click();
  await page.getByPlaceholder('Поиск чатов').waitFor();
  await page.evaluate(() => window.meter.waitUntilIdle());
  await page.waitForTimeout(DOUBLE_CLICK_GUARD_MS);
}

/** Opens a chat between two new users, each in a separate window. */
export async function openChatForTwo(
  { url, openFreshPage }: Bench,
  texts = ['Hello!'],
): Promise<[Page, Page]> {
  const [writer, reader] = await Promise.all([createUser(url), createUser(url)]);
  await sendMessagesAs(url, writer.username, reader.username, texts);
  const open = async (person: typeof writer, other: typeof writer) => {
    const page = await openFreshPage();
    await signIn(page, url, person.email, person.password);
    await findChatRow(page, other.displayName).click();
    await composer(page).waitFor();
    await page.evaluate(() => window.meter.waitUntilIdle());
    return page;
  };
  return [await open(writer, reader), await open(reader, writer)];
}

/** Scrolls a list by a fixed distance per frame, and checks each time whether it is blank. */
export async function measureScrolling(page: Page, list: string, row: string, distance: number) {
  return page.evaluate(
    async (options) => {
      const isLongList = ({ scrollHeight, clientHeight }: Element) =>
        scrollHeight > clientHeight + 1000 && clientHeight > 300;
      const scroller = [...document.querySelectorAll(options.list)]
        .flatMap((element) => [element, ...element.querySelectorAll('*')])
        .find(isLongList)!;
      const box = scroller.getBoundingClientRect();
      const step = Math.sign(options.distance) * 120;
      const { stop } = window.meter.recordFrames();
      let blankFrames = 0;
      let steps = 0;
      for (let scrolledBy = 0; scrolledBy < Math.abs(options.distance); scrolledBy += Math.abs(step)) {
        scroller.scrollTop += step;
        await new Promise(requestAnimationFrame);
        const sampledYs = [0.3, 0.5, 0.7].map((fraction) => box.top + box.height * fraction);
        const hasRowAt = (y: number) =>
          document
            .elementsFromPoint(box.left + box.width / 2, y)
            .some((element) => element.closest(options.row));
        if (!sampledYs.some(hasRowAt)) blankFrames += 1;
        steps += 1;
      }
      return { frames: stop(), blankPercent: (100 * blankFrames) / steps };
    },
    { list, row, distance },
  );
}

/** Returns the megabytes of memory used by the renderer processes of a browser. */
export async function measureMemory(page: Page) {
  const session = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  const renderers = processInfo.filter(({ type }) => type === 'renderer');
  const residentKilobytes = renderers.map(
    ({ id }) => /^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1],
  );
  return residentKilobytes.reduce((sum, kilobytes) => sum + Number(kilobytes) / 1000, 0);
}
