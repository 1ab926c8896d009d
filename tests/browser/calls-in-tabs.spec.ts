import { expect, type Page } from '@playwright/test';
import { BROWSER_ARGS, FULL_BROWSER } from './environment.ts';
import { chatRow, createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test.use({ launchOptions: { ...FULL_BROWSER, args: BROWSER_ARGS } });

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** Runs before the app, and makes the audio that the page plays measurable. */
function measureAudio() {
  const { connect } = AudioNode.prototype;
  const analysers: AnalyserNode[] = [];
  Object.assign(AudioNode.prototype, {
    connect(this: AudioNode, ...args: Parameters<typeof connect>) {
      if ((args[0] as object) instanceof AudioDestinationNode) {
        const analyser = this.context.createAnalyser();
        connect.call(this, analyser as never);
        analysers.push(analyser);
      }
      return connect.apply(this, args);
    },
  });
  Object.assign(window, { analysers });
}

/** Returns the tabs that play sound within one cycle of the ringtone, which includes a pause. */
async function findRingingTabs(tabs: Page[]): Promise<Page[]> {
  const sounds = await Promise.all(
    tabs.map((tab) =>
      tab.evaluate(async () => {
        const { analysers } = window as unknown as { analysers: AnalyserNode[] };
        const end = Date.now() + 3000;
        while (Date.now() < end) {
          await new Promise((resolve) => setTimeout(resolve, 50));
          for (const analyser of analysers.filter(({ context }) => context.state === 'running')) {
            const samples = new Float32Array(analyser.fftSize);
            analyser.getFloatTimeDomainData(samples);
            const isAudible = samples.some((sample) => Math.abs(sample) > 0.01);
            if (isAudible) return true;
          }
        }
        return false;
      }),
    ),
  );
  return tabs.filter((_, index) => sounds[index]);
}

test('an incoming call rings in one tab, moves to the next when that tab is closed, and is shown in all of them', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const [caller, firstTab] = await Promise.all([openWindow(browser, WIDE), openWindow(browser, WIDE)]);
  const context = firstTab.context();
  await context.addInitScript(measureAudio);
  await Promise.all([
    signIn(caller, igor.email, igor.password),
    signIn(firstTab, marina.email, marina.password),
  ]);
  const openTab = async () => {
    const tab = await context.newPage();
    await tab.goto('/chats');
    return tab;
  };
  const tabs = [await openTab(), await openTab(), await openTab()];
  for (const tab of tabs) await chatRow(tab, 'Игорь Соколов').click();
  tabs.push(await openTab()); // not clicked yet: browsers block its audio until the test runs code in it
  await firstTab.close();

  await caller.getByRole('button', { name: /Марина Ветрова/ }).click();
  await button(caller, 'Позвонить').click();
  for (const tab of tabs) await expect(tab.getByText('Входящий аудиозвонок')).toBeVisible();
  const [firstRingingTab, ...others] = await findRingingTabs(tabs);
  expect(others).toEqual([]);
  await firstRingingTab!.close();
  const remainingTabs = tabs.filter((tab) => tab !== firstRingingTab);
  await expect.poll(async () => (await findRingingTabs(remainingTabs)).length).toBe(1);

  const [ringingTab] = await findRingingTabs(remainingTabs);
  const answeringTab = remainingTabs.find((tab) => tab !== ringingTab)!;
  await answeringTab.evaluate(() => {
    const { mediaDevices } = navigator;
    mediaDevices.getUserMedia = async (constraints) => {
      // The browser is asking for permission until the test dispatches this event.
      await new Promise((resolve) => addEventListener('allow', resolve));
      return MediaDevices.prototype.getUserMedia.call(mediaDevices, constraints);
    };
  });
  await button(answeringTab, 'Ответить').last().click(); // messages have a button with this name, too
  expect(await findRingingTabs(remainingTabs)).toEqual([]);
  const noticeShown = expect(ringingTab!.getByText('Отвечено в другой вкладке')).toBeVisible();
  await answeringTab.evaluate(() => dispatchEvent(new Event('allow')));
  await noticeShown;

  await chatRow(ringingTab!, 'Игорь Соколов').click();
  await button(ringingTab!, 'Позвонить').click();
  await expect(ringingTab!.getByText('Вы уже разговариваете в другой вкладке')).toBeVisible();
});
