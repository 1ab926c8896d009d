/** Chats with bots. */
import { importDatabase, signIn, startRecordingFrames } from './page.ts';
import {
  type Bench,
  findChatRow,
  goBack,
  type Measurement,
  openChat,
  percentile99,
  reload,
  repeat,
} from './steps.ts';
import { createBotReader, getMessageText } from './world.ts';

const RUNS = 3;
const UPDATES = 100;
const UPDATE_INTERVAL_MS = 50;

/** Measures frames while a streamed reply grows. */
export async function streamedReply(bench: Bench): Promise<Measurement[]> {
  const { page, world } = bench;
  const { server, longChat, reader, writer } = world;
  await reload(bench);
  await openChat(page, longChat);
  const values = await repeat(RUNS, async (run) => {
    await page.evaluate(() => window.meter.waitUntilIdle());
    await startRecordingFrames(page);
    const draft = {
      conversationId: longChat.id,
      senderId: writer.userId,
      draftId: String(run),
      threadId: null,
    };
    const sendDraft = (text: string) =>
      server.core.events.sendToAccounts([reader.userId], 'message.draft', { ...draft, text });
    for (let count = 1; count <= UPDATES; count += 1) {
      sendDraft(`Ответ ${run}: ${'слово '.repeat(count)}`);
      await new Promise((resolve) => setTimeout(resolve, UPDATE_INTERVAL_MS));
    }
    await page.getByText(`Ответ ${run}: `).waitFor();
    const frames = await page.evaluate(() => window.frameRecorder.stop());
    sendDraft('');
    return percentile99(frames);
  });
  await goBack(page);
  return [{ name: 'streamed reply: p99 frame time', values, unit: 'ms', target: 20 }];
}

const THREADS = ['Дача', 'Работа', 'Покупки', 'Отпуск'];

/** Measures from the click on a thread's tab to the frame with its newest message. */
export async function switchThread({ url, world, openFreshPage }: Bench): Promise<Measurement[]> {
  const { reader, chat, device } = await createBotReader(world, THREADS);
  const page = await openFreshPage();
  await importDatabase(page, url, device);
  await signIn(page, url, reader.email, reader.password!);
  await findChatRow(page, chat.title).click();
  const measureThreadSwitch = async (index: number) => {
    const threadIndex = index % THREADS.length;
    // A message is in the thread whose index is the remainder of its number.
    const newestNumber = chat.messageCount - ((chat.messageCount - threadIndex) % THREADS.length);
    const tab = page.getByRole('tab', { name: THREADS[threadIndex] });
    await tab.waitFor();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => window.meter.resetEvents());
    const [duration] = await Promise.all([
      page.evaluate(
        (text) => window.meter.waitForPaint('[role=log] [data-index]', text, 'click'),
        getMessageText(chat, newestNumber),
      ),
      tab.click(),
    ]);
    return duration;
  };
  await measureThreadSwitch(0); // loads the newest message of every thread
  const values = await repeat(3 * THREADS.length, (run) => measureThreadSwitch(run + 1));
  await page.context().close();
  return [{ name: 'switch threads among 10,000 messages', values, unit: 'ms', target: 50 }];
}
