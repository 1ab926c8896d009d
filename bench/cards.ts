/** Polls, contact cards, locations and links, and forwarding messages. */
import type { Page } from 'playwright-core';
import { createUser, sendMessagesAs } from '../tests/browser/control.ts';
import { signIn } from './page.ts';
import {
  type Bench,
  findChatRow,
  type Measurement,
  measureScrolling,
  openChat,
  percentile99,
  reload,
  repeat,
} from './steps.ts';

/** Returns the text of a message that the app displays as a card. */
const formatCard = (tag: string, value: object) => ` ${tag} ${JSON.stringify(value)}`;
const formatPoll = (number: number) =>
  formatCard('POLL1', { q: `Question ${number}`, o: [{ t: `To lake ${number}` }, { t: 'Up' }], m: 0, n: 1 });

const POLLS = 10;

const CARD_FORMATS = [
  formatPoll,
  (number: number) => formatCard('CONTACT1', { n: `Person ${number}`, p: ['+79990001122'] }),
  (number: number) =>
    formatCard('LOC1', { la: 55 + number / 100, lo: 37 + number / 100, a: `House ${number}` }),
  (number: number) => `Look, number ${number}: https://example.com/lake`,
];

/** Creates two users whose chat contains these texts, and opens it as the reader. */
async function openNewChat({ url, openFreshPage }: Bench, texts: string[]): Promise<Page> {
  const [writer, reader] = await Promise.all([createUser(url), createUser(url)]);
  await sendMessagesAs(url, writer.username, reader.username, texts);
  const page = await openFreshPage();
  await signIn(page, url, reader.email, reader.password);
  await findChatRow(page, writer.displayName).click();
  await page.getByRole('log').waitFor();
  await page.evaluate(() => window.meter.waitUntilIdle());
  return page;
}

export async function vote(bench: Bench): Promise<Measurement[]> {
  const page = await openNewChat(
    bench,
    Array.from({ length: POLLS }, (_, number) => formatPoll(number)),
  );
  const values = await repeat(POLLS, async (run) => {
    const optionText = `To lake ${POLLS - 1 - run}`; // the chat opens at the newest poll
    const option = page.getByRole('radio', { name: optionText, exact: true });
    await option.scrollIntoViewIfNeeded();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      // Once the results are visible, the label of an option includes its share.
      page.evaluate(
        (selector) => window.meter.waitForPaint(selector, '', 'click'),
        `[role=radio][aria-label^="${optionText}, "]`,
      ),
      option.click(),
    ]);
    return duration;
  });
  await page.context().close();
  return [{ name: 'poll results after a vote', values, unit: 'ms', target: 34 }];
}

export async function scrollCards(bench: Bench): Promise<Measurement[]> {
  const texts = Array.from({ length: 300 }, (_, number) =>
    CARD_FORMATS[number % CARD_FORMATS.length]!(number),
  );
  const page = await openNewChat(bench, texts);
  const scroll = async (distance: number) => {
    const result = await measureScrolling(page, '[role=log]', '[data-index]', distance);
    await page.evaluate(() => window.meter.waitUntilIdle());
    return result;
  };
  // Scrolling up loads the history.
  const oldest = page.getByRole('log').getByText('Question 0', { exact: true });
  for (let attempt = 0; attempt < 20 && !(await oldest.isVisible()); attempt += 1) await scroll(-10_000);
  await oldest.waitFor();
  const [down, up] = [await scroll(60_000), await scroll(-60_000)];
  await page.context().close();
  return [
    {
      name: 'scroll 300 cards: p99 frame time',
      values: [down, up].map(({ frames }) => percentile99(frames)),
      unit: 'ms',
      target: 20,
    },
    {
      name: 'scroll 300 cards: blank frames',
      values: [down.blankPercent, up.blankPercent],
      unit: '%',
      target: 0,
    },
  ];
}

/** Runs in a wide window, where the chat picker is a dialog over the chat. */
export async function forward(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const originalSize = page.viewportSize()!;
  await page.setViewportSize({ width: 1280, height: 900 });
  const values = await repeat(3, async () => {
    await reload(bench);
    await openChat(page, world.shortChat);
    const messages = page.getByRole('log').getByRole('article');
    await messages.last().click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Выбрать' }).click();
    for (let index = 2; index <= 10; index += 1) await messages.nth(-index).click({ force: true });
    await page.getByText('Выбрано 10').waitFor();
    await page.getByRole('button', { name: 'Переслать' }).click();
    const chatPicker = page.getByRole('dialog');
    for (const chat of world.chats.slice(-12, -2)) {
      await chatPicker.getByRole('button').filter({ hasText: chat.title }).click();
    }
    await chatPicker.getByText('10 получателей').waitFor();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(() => window.meter.waitForPaint('[role=status]', 'Сообщения пересланы', 'click')),
      chatPicker.getByRole('button', { name: 'Отправить' }).click(),
    ]);
    return duration;
  });
  await page.setViewportSize(originalSize);
  return [{ name: 'forward 10 messages to 10 chats', values, unit: 'ms', target: 800 }];
}
