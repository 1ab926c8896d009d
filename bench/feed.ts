/** The feed, with posts by a contact. */
import { act, newPerson, say } from '../tests/browser/control.ts';
import { signIn } from './page.ts';
import { type Bench, fling, type Measurement, slowest, times } from './steps.ts';

const RUNS = 5;
const POSTS = 500;
const BURST = 200;
const SCREENS_PX = 60_000;

export async function feed({ url, freshPage }: Bench): Promise<Measurement[]> {
  const [reader, writer] = await Promise.all([newPerson(url), newPerson(url)]);
  await act(url, writer.username, 'POST', `/contacts/${reader.userId}`);
  const own = await act<{ conversationId: string }>(url, writer.username, 'POST', '/feed/my', {});
  const post = (number: number) =>
    say(url, writer.username, own.conversationId, [`Запись ${number}. ${'Снег идёт. '.repeat(number % 9)}`]);
  for (let number = 0; number < POSTS; number += 1) await post(number);

  const page = await freshPage();
  await signIn(page, url, reader.email, reader.password);
  const tab = page.getByRole('tab', { name: 'Лента' });
  const open = async () => {
    await page.evaluate(() => window.meter.still());
    await page.waitForTimeout(1000); // the feed's scripts load after those of a chat
    await page.evaluate(() => window.meter.forgetEvents());
    const [took] = await Promise.all([
      page.evaluate(() => window.meter.painted('[role=feed] article', 'Запись', 'click')),
      tab.click(),
    ]);
    return took;
  };
  await open();
  await page.waitForTimeout(3000); // the app stores posts when it is idle
  const opened = await times(RUNS, async () => {
    await page.goto(`${url}/chats`);
    return open();
  });

  const scroll = (distance: number) => fling(page, '[role=feed]', 'article', distance);
  await scroll(SCREENS_PX); // all pages are loaded now
  const scrolled = [await scroll(-SCREENS_PX / 2), await scroll(SCREENS_PX / 2)];
  await page.evaluate(() => window.meter.still());
  await page.evaluate(() => {
    window.frameWatch = window.meter.watchFrames();
  });
  await Promise.all(Array.from({ length: BURST }, (_, index) => post(POSTS + index)));
  await page.evaluate(() => window.meter.still());
  const frames = await page.evaluate(() => window.frameWatch.stop());
  await page.context().close();
  return [
    { name: 'the feed from the device', values: opened, unit: 'ms', target: 80 },
    {
      name: '500 posts scrolled: 99 of 100 frames',
      values: scrolled.map((moved) => slowest(moved.frames)),
      unit: 'ms',
      target: 20,
    },
    {
      name: 'longest frame while 200 posts come above',
      values: [Math.max(...frames)],
      unit: 'ms',
      target: 34,
    },
  ];
}
