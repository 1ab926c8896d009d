import { type Bench, type Measurement, repeat } from './steps.ts';

const SEARCH_DEBOUNCE_MS = 300;
const STATUS = '[aria-live]';

/** Searches the long chat, which is on the device; every message in it matches. */
export async function searchInChat({ page, url, world: { longChat } }: Bench): Promise<Measurement[]> {
  const runs = await repeat(5, async () => {
    await page.goto(`${url}/chats/${longChat.id}?search=1`);
    await page.getByPlaceholder('Поиск по чату').focus();
    await page.evaluate(() => window.meter.waitUntilIdle());
    await page.evaluate(() => {
      window.meter.resetEvents();
      window.frameRecorder = window.meter.recordFrames();
    });
    const waitForStatus = (text: string) =>
      page.evaluate((args) => window.meter.waitForPaint(...args, 'keydown'), [STATUS, text] as const);
    const [firstMatch, allMatches] = await Promise.all([
      waitForStatus('1 из '),
      waitForStatus(`1 из ${longChat.messageCount}`),
      page.keyboard.press('.'), // every message ends with it
    ]);
    const frames = await page.evaluate(() => window.frameRecorder.stop());
    return {
      firstMatchMs: firstMatch - SEARCH_DEBOUNCE_MS,
      allMatchesMs: allMatches - SEARCH_DEBOUNCE_MS,
      longestFrame: Math.max(...frames),
    };
  });
  return [
    {
      name: 'first match in 10,000 messages',
      values: runs.map((run) => run.firstMatchMs),
      unit: 'ms',
      target: 100,
    },
    { name: 'all matches', values: runs.map((run) => run.allMatchesMs), unit: 'ms', target: 1000 },
    {
      name: 'longest frame while searching',
      values: runs.map((run) => run.longestFrame),
      unit: 'ms',
      target: 34,
    },
  ];
}
