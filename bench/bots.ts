/** Replies that grow before the reader's eyes. */
import { type Bench, type Figure, goBack, openChat, reload, slowest, times } from './steps.ts';

const RUNS = 3;
const UPDATES = 100;
const UPDATE_MS = 50;

export async function streamedReply(bench: Bench): Promise<Figure[]> {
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
