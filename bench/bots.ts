/** Chats with bots. */
import { importDatabase, signIn } from './page.ts';
import { type Bench, goBack, type Measurement, openChat, reload, rowOf, slowest, times } from './steps.ts';
import { createBotReader, textOf } from './world.ts';

const RUNS = 3;
const UPDATES = 100;
const UPDATE_MS = 50;

/** A streamed reply grows while the user watches. */
export async function streamedReply(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { server, long, reader, writer } = world;
  await reload(bench);
  await openChat(page, long);
  const values = await times(RUNS, async (run) => {
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => {
      window.frameWatch = window.meter.watchFrames();
    });
    const draft = { conversationId: long.id, senderId: writer.userId, draftId: String(run), threadId: null };
    const write = (text: string) =>
      server.core.events.sendToAccounts([reader.userId], 'message.draft', { ...draft, text });
    for (let count = 1; count <= UPDATES; count += 1) {
      write(`Ответ ${run}: ${'слово '.repeat(count)}`);
      await new Promise((resolve) => setTimeout(resolve, UPDATE_MS));
    }
    await page.getByText(`Ответ ${run}: `).waitFor();
    const frames = await page.evaluate(() => window.frameWatch.stop());
    write('');
    return slowest(frames);
  });
  await goBack(page);
  return [{ name: 'a reply being written: 99 of 100 frames', values, unit: 'ms', target: 20 }];
}

const THREADS = ['Дача', 'Работа', 'Покупки', 'Отпуск'];

/** Time from the click on a thread's tab to the frame with its newest message. */
export async function chooseThread({ url, world, freshPage }: Bench): Promise<Measurement[]> {
  const { reader, chat, device } = await createBotReader(world, THREADS);
  const page = await freshPage();
  await importDatabase(page, url, device);
  await signIn(page, url, reader.email, reader.password!);
  await rowOf(page, chat.title).click();
  const choose = async (index: number) => {
    const place = index % THREADS.length;
    const newest = chat.count - ((chat.count - place) % THREADS.length);
    const tab = page.getByRole('tab', { name: THREADS[place] });
    await tab.waitFor();
    await page.evaluate(() => window.meter.still());
    await page.evaluate(() => window.meter.forgetEvents());
    const [took] = await Promise.all([
      page.evaluate(
        (text) => window.meter.painted('[role=log] [data-index]', text, 'click'),
        textOf(chat, newest),
      ),
      tab.click(),
    ]);
    return took;
  };
  await choose(0); // from here on all threads have been loaded, each with its newest message
  const values = await times(3 * THREADS.length, (run) => choose(run + 1));
  await page.context().close();
  return [{ name: 'a thread among 10,000 messages', values, unit: 'ms', target: 50 }];
}
