/** The feed, with posts by a contact. */
import { callApiAs, createUser, sendMessagesAs } from '../tests/browser/control.ts';
import { signIn, startRecordingFrames } from './page.ts';
import { type Bench, type Measurement, measureScrolling, percentile99, repeat } from './steps.ts';

const RUNS = 5;
const POSTS = 500;
const BURST_POSTS = 200;
const SCROLL_DISTANCE_PX = 60_000;

export async function browseFeed({ url, openFreshPage }: Bench): Promise<Measurement[]> {
  const [reader, writer] = await Promise.all([createUser(url), createUser(url)]);
  await callApiAs(url, writer.username, 'POST', `/contacts/${reader.userId}`);
  const feedChat = await callApiAs<{ conversationId: string }>(url, writer.username, 'POST', '/feed/my', {});
  const publishPost = (number: number) =>
    sendMessagesAs(url, writer.username, feedChat.conversationId, [
      `Запись ${number}. ${'Снег идёт. '.repeat(number % 9)}`,
    ]);
  for (let number = 0; number < POSTS; number += 1) await publishPost(number);

  const page = await openFreshPage();
  await signIn(page, url, reader.email, reader.password);
  const tab = page.getByRole('tab', { name: 'Лента' });
  const measureOpening = async () => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.waitForTimeout(1000); // the feed's scripts load after those of a chat
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(() => window.meter.waitForPaint('[role=feed] article', 'Запись', 'click')),
      tab.click(),
    ]);
    return duration;
  };
  await measureOpening(); // loads the posts from the server
  await page.waitForTimeout(3000); // the app stores posts when it is idle
  const openTimes = await repeat(RUNS, async () => {
    await page.goto(`${url}/chats`);
    return measureOpening();
  });

  const scroll = (distance: number) => measureScrolling(page, '[role=feed]', 'article', distance);
  await scroll(SCROLL_DISTANCE_PX); // loads all posts
  const scrolls = [await scroll(-SCROLL_DISTANCE_PX / 2), await scroll(SCROLL_DISTANCE_PX / 2)];
  await page.evaluate(() => window.meter.waitUntilIdle());
  await startRecordingFrames(page);
  await Promise.all(Array.from({ length: BURST_POSTS }, (_, index) => publishPost(POSTS + index)));
  await page.evaluate(() => window.meter.waitUntilIdle());
  const frames = await page.evaluate(() => window.frameRecorder.stop());
  await page.context().close();
  return [
    { name: 'open the feed from the device', values: openTimes, unit: 'ms', target: 80 },
    {
      name: 'scroll 500 posts: p99 frame time',
      values: scrolls.map((scroll) => percentile99(scroll.frames)),
      unit: 'ms',
      target: 20,
    },
    {
      name: 'longest frame while 200 posts arrive',
      values: [Math.max(...frames)],
      unit: 'ms',
      target: 34,
    },
  ];
}
