import {
  type Browser,
  type BrowserContext,
  type BrowserContextOptions,
  expect,
  type Page,
} from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { BROWSER_ARGS, FULL_BROWSER } from './environment.ts';
import { createKillableBrowser } from './killable-browser.ts';
import { chatRow, composer, openFriends, pickFiles, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

test.use({ launchOptions: { ...FULL_BROWSER, args: BROWSER_ARGS } });

/** Opens the chat of two new users in a window of the first. */
async function openNewChat(
  browser: Browser,
  baseURL: string | undefined,
  options: BrowserContextOptions = {},
) {
  const [anna, boris] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Борис Лунин' }),
  ]);
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Привет!']);
  const context = await browser.newContext({ ...WIDE, baseURL, ...options });
  const page = await context.newPage();
  await signIn(page, anna.email, anna.password);
  await openChat(page);
  return { anna, boris, context, page };
}

const openChat = (page: Page) => page.getByRole('button', { name: /Борис Лунин/ }).click();
const findMessage = (page: Page, text: string) => page.getByRole('log').getByText(text, { exact: true });

/** Kills the page's process without notifying the page. */
async function crash(page: Page) {
  const crashed = page.waitForEvent('crash');
  page.goto('chrome://crash').catch(() => {});
  await crashed;
}

test('two tabs work side by side, and messages written in them survive a crash of both', async ({
  browser,
  baseURL,
}) => {
  const { context, page } = await openNewChat(browser, baseURL);
  const secondTab = await context.newPage();
  await secondTab.goto('/chats');
  await openChat(secondTab);
  await send(secondTab, 'Из второй вкладки');
  await expect(findMessage(page, 'Из второй вкладки')).toBeVisible();

  await context.route('**/messages', (route) => route.abort());
  await send(page, 'Не ушло из первой');
  await send(secondTab, 'Не ушло из второй');
  await expect(findMessage(page, 'Не ушло из первой')).toBeVisible();
  await expect(findMessage(secondTab, 'Не ушло из второй')).toBeVisible();
  const newTab = await context.newPage();
  for (const tab of [page, secondTab]) {
    await crash(tab);
    await tab.close();
  }
  await context.unroute('**/messages');
  await newTab.goto('/chats');
  await openChat(newTab);
  for (const text of ['Не ушло из первой', 'Не ушло из второй']) {
    await expect(findMessage(newTab, text)).toHaveCount(1);
  }
  await expect(newTab.getByRole('log').getByLabel('Отправляется')).toHaveCount(0);
});

async function openAnotherTab(context: BrowserContext) {
  const tab = await context.newPage();
  await tab.goto('/chats');
  await openChat(tab);
  return tab;
}

test('messages sent from three tabs at the same time arrive once, even if the tab that holds the database files crashes', async ({
  browser,
  baseURL,
}) => {
  const { boris, context, page } = await openNewChat(browser, baseURL);
  const tabs = [page, await openAnotherTab(context), await openAnotherTab(context)];
  const texts = ['Из первой', 'Из второй', 'Из третьей'];
  for (const [index, tab] of tabs.entries()) await composer(tab).fill(texts[index]!);
  await Promise.all(tabs.map((tab) => tab.keyboard.press('Enter')));
  await expect(findMessage(page, 'Из первой')).toBeVisible();
  await crash(page);
  const borisPage = await browser.newPage({ baseURL });
  await signIn(borisPage, boris.email, boris.password);
  await borisPage.getByRole('button', { name: /Анна Белова/ }).click();
  for (const tab of [...tabs.slice(1), borisPage]) {
    for (const text of texts) await expect(findMessage(tab, text)).toHaveCount(1);
  }
  await expect(tabs[1]!.getByRole('log').getByLabel('Отправляется')).toHaveCount(0);
});

test('a tab that the browser freezes hands the database files to another one, and works again once it resumes', async ({
  browser,
  baseURL,
}) => {
  const { context, page } = await openNewChat(browser, baseURL);
  const secondTab = await openAnotherTab(context);
  await expect(findMessage(secondTab, 'Привет!')).toBeVisible();
  const findDatabaseTab = () =>
    secondTab.evaluate(async () => {
      const { held = [] } = await navigator.locks.query();
      return held.find(({ name }) => name === 'kestrup-databases')?.clientId ?? null;
    });
  const previousTab = await findDatabaseTab();
  await page.evaluate(() => document.dispatchEvent(new Event('freeze')));
  await expect.poll(findDatabaseTab).not.toBe(previousTab);
  await send(secondTab, 'Пока первая спит');
  await page.evaluate(() => document.dispatchEvent(new Event('resume')));
  await send(page, 'Первая проснулась');
  for (const tab of [page, secondTab]) {
    for (const text of ['Пока первая спит', 'Первая проснулась'])
      await expect(findMessage(tab, text)).toHaveCount(1);
  }
});

/** Locks the database files like versions in which each tab had a separate database. Runs in the page. */
function lockDatabaseFiles() {
  const lockFiles = `async () => {
    const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('expo-sqlite');
    self.held = [];
    for await (const file of folder.values()) self.held.push(await file.createSyncAccessHandle());
    self.postMessage('taken');
  }`;
  const worker = new Worker(URL.createObjectURL(new Blob([`(${lockFiles})()`])));
  void navigator.locks.request('kestrup-database-files', () => new Promise(() => {}));
  return new Promise<void>((resolve) => {
    worker.onmessage = () => resolve();
  });
}

test('the app opens next to a tab of an older version, and takes over the database files when that tab is closed', async ({
  browser,
  baseURL,
}) => {
  const { boris, context, page } = await openNewChat(browser, baseURL);
  await page.close();
  const oldVersionTab = await context.newPage();
  await oldVersionTab.goto('/built-files.js');
  await oldVersionTab.evaluate(lockDatabaseFiles);
  const tab = await openAnotherTab(context);
  await context.route('**/messages', (route) => route.abort());
  await send(tab, 'Между двумя версиями');
  await expect(findMessage(tab, 'Между двумя версиями')).toBeVisible();
  // At first the tab assumes that a closing page still has the files, and retries. It waits for this lock
  // once it has noticed the older version.
  const isWaiting = () =>
    tab.evaluate(async () => {
      const { pending = [] } = await navigator.locks.query();
      return pending.some(({ name }) => name === 'kestrup-database-files');
    });
  await expect.poll(isWaiting).toBe(true);
  const reloaded = tab.waitForEvent('load');
  await oldVersionTab.close();
  await reloaded;
  await context.unroute('**/messages');
  const borisPage = await browser.newPage({ baseURL });
  await signIn(borisPage, boris.email, boris.password);
  await borisPage.getByRole('button', { name: /Анна Белова/ }).click();
  await expect(findMessage(borisPage, 'Между двумя версиями')).toHaveCount(1);
});

test('messages arrive once even if the page is reloaded right after each Enter', async ({
  browser,
  baseURL,
}) => {
  const { boris, context, page } = await openNewChat(browser, baseURL);
  const session = await context.newCDPSession(page);
  await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  const texts = Array.from({ length: 4 }, (_, index) => `Успеть ${index + 1}`);
  for (const text of texts) {
    await composer(page).fill(text);
    await page.keyboard.press('Enter');
    await page.reload({ waitUntil: 'commit' });
    await openChat(page);
  }
  const borisPage = await browser.newPage({ baseURL });
  await signIn(borisPage, boris.email, boris.password);
  await borisPage.getByRole('button', { name: /Анна Белова/ }).click();
  await expect(findMessage(borisPage, texts.at(-1)!)).toBeVisible();
  expect(
    await borisPage
      .getByRole('log')
      .getByText(/^Успеть/)
      .allTextContents(),
  ).toEqual(texts);
});

test('two tabs stay up to date even if one is closed and opened again while messages arrive', async ({
  browser,
  baseURL,
}) => {
  const { anna, boris, context, page } = await openNewChat(browser, baseURL);
  const sendMessages = (from: number, to: number) => {
    const texts = Array.from(
      { length: to - from },
      (_, index) => `Строка ${from + index} ${'и ещё '.repeat(50)}`,
    );
    return sendMessagesAs(baseURL, boris.username, anna.username, texts);
  };
  await sendMessages(0, 100);
  const firstTab = await openAnotherTab(context);
  await expect(firstTab.getByRole('log')).toContainText('Строка');
  await firstTab.close({ runBeforeUnload: true });
  const messagesSent = sendMessages(100, 400);
  const secondTab = await openAnotherTab(context);
  await messagesSent;
  await send(secondTab, 'Всё дошло');
  for (const tab of [page, secondTab]) await expect(chatRow(tab, 'Борис Лунин')).toContainText('Всё дошло');
});

test('messages that a closed second tab could not send are sent by the first one', async ({
  browser,
  baseURL,
}) => {
  const { context, page } = await openNewChat(browser, baseURL);
  const secondTab = await openAnotherTab(context);
  await expect(findMessage(secondTab, 'Привет!')).toBeVisible();
  await context.setOffline(true);
  await send(secondTab, 'Из закрытой вкладки');
  await expect(findMessage(secondTab, 'Из закрытой вкладки')).toBeVisible();
  await secondTab.close();
  await context.setOffline(false);
  await expect(findMessage(page, 'Из закрытой вкладки')).toHaveCount(1);
  await expect(page.getByRole('log').getByLabel('Отправляется')).toHaveCount(0);
});

test('messages of closed tabs are sent by the remaining one, which shares its database with the next tab', async ({
  browser,
  baseURL,
}) => {
  const { boris, context, page } = await openNewChat(browser, baseURL);
  const secondTab = await openAnotherTab(context);
  const thirdTab = await openAnotherTab(context);
  const textsByTab = new Map([
    [page, 'Из первой вкладки'],
    [thirdTab, 'Из третьей вкладки'],
  ]);
  for (const tab of [secondTab, thirdTab]) await expect(findMessage(tab, 'Привет!')).toBeVisible();
  await context.setOffline(true);
  for (const [tab, text] of textsByTab) {
    await send(tab, text);
    await expect(findMessage(tab, text)).toBeVisible();
    await tab.close();
  }
  await context.setOffline(false);
  for (const text of textsByTab.values()) await expect(findMessage(secondTab, text)).toHaveCount(1);
  const borisPage = await browser.newPage({ baseURL });
  await signIn(borisPage, boris.email, boris.password);
  await borisPage.getByRole('button', { name: /Анна Белова/ }).click();
  for (const text of textsByTab.values()) await expect(findMessage(borisPage, text)).toHaveCount(1);
  await expect(secondTab.getByRole('log').getByLabel('Отправляется')).toHaveCount(0);

  const nextTab = await openAnotherTab(context);
  await expect(findMessage(nextTab, 'Из первой вкладки')).toHaveCount(1);
  const heldLocks = await nextTab.evaluate(async () =>
    (await navigator.locks.query()).held!.map(({ name }) => name),
  );
  expect(heldLocks).toContain('kestrup-databases');
});

// Only a browser with a real profile folder stores large records as files.
test('the app opens even if a large database copy is stored next to its own database', async ({
  baseURL,
}) => {
  const anna = await createUser(baseURL, { displayName: 'Анна Белова' });
  const killable = await createKillableBrowser();
  try {
    const page = await (await killable.start()).contexts()[0]!.newPage();
    await signIn(page, anna.email, anna.password, new URL('/login', baseURL).href);
    await page.evaluate(async (userId) => {
      const openRequest = indexedDB.open('kestrup');
      await new Promise((resolve) => Object.assign(openRequest, { onsuccess: resolve }));
      const transaction = openRequest.result.transaction('database-images', 'readwrite');
      const name = `brantlow-${userId}.db-kept`;
      transaction.objectStore('database-images').put(new Uint8Array(20_000_000), name);
      await new Promise((resolve) => Object.assign(transaction, { oncomplete: resolve }));
      openRequest.result.close();
    }, anna.userId);
    await page.reload();
    await page.getByRole('button', { name: /Уведомления/ }).click();
    await expect(page.getByText('У Вас пока нет уведомлений')).toBeVisible();
  } finally {
    await killable.dispose();
  }
});

test('a file from a second tab that was closed during the upload still arrives', async ({
  browser,
  baseURL,
}) => {
  const { boris, context, page } = await openNewChat(browser, baseURL);
  const secondTab = await openAnotherTab(context);
  let isUploadBlocked = true;
  const uploadStarted = new Promise<void>((resolve) => {
    void context.route(/\/storage\//, (route) => (isUploadBlocked ? resolve() : route.continue()));
  });
  await pickFiles(secondTab, { 'план.txt': 'Котелок' });
  await secondTab.keyboard.press('Enter');
  await uploadStarted;
  await secondTab.close({ runBeforeUnload: true });
  isUploadBlocked = false;
  await page.reload();
  const borisPage = await browser.newPage({ baseURL });
  await signIn(borisPage, boris.email, boris.password);
  await borisPage.getByRole('button', { name: /Анна Белова/ }).click();
  await expect(borisPage.getByRole('log').getByText('план.txt')).toBeVisible();
});

test('a draft survives a reload, but the next user to sign in finds nothing of the previous one', async ({
  browser,
  baseURL,
}) => {
  const { anna, page } = await openNewChat(browser, baseURL);
  await page.route('**/messages', (route) => route.abort());
  await send(page, 'Никому не говори');
  await expect(findMessage(page, 'Никому не говори')).toBeVisible();
  await composer(page).pressSequentially('Недописанное');
  await page.reload();
  await openChat(page);
  await expect(composer(page)).toHaveText('Недописанное');
  const signOut = async () => {
    await page.getByText('Профиль', { exact: true }).click();
    await page.getByRole('button', { name: 'Выйти' }).click();
    await page.getByText('Выход', { exact: true }).last().click();
    await expect(page.getByPlaceholder('Email или телефон')).toBeVisible();
  };
  await signOut();
  await page.unroute('**/messages');

  const vera = await createUser(baseURL, { displayName: 'Вера Грач' });
  await signIn(page, vera.email, vera.password);
  await expect(page.getByText('Выберите чат, чтобы начать переписку')).toBeVisible();
  await expect(page.getByRole('button', { name: /Уведомления/ })).toBeVisible();
  await expect(page.getByText(/Борис|Никому не говори|Недописанное/)).toHaveCount(0);

  await signOut();
  await signIn(page, anna.email, anna.password);
  await openChat(page);
  await expect(findMessage(page, 'Никому не говори')).toHaveCount(1);
  await expect(composer(page)).toHaveText('');
});

test('the app starts offline, and messages written offline are sent later', async ({ browser, baseURL }) => {
  const { boris, context, page } = await openNewChat(browser, baseURL, { serviceWorkers: 'allow' });
  await expect(findMessage(page, 'Привет!')).toBeVisible();
  await page.evaluate(() => navigator.serviceWorker.ready);
  // The service worker must not answer with the app here, as it does for other pages.
  const licencesPage = await context.newPage();
  await licencesPage.goto('/licenses.txt');
  await expect(licencesPage.getByText('react-native-web')).toBeVisible();
  await context.setOffline(true);
  await page.reload();
  await openChat(page);
  await expect(findMessage(page, 'Привет!')).toBeVisible();
  await send(page, 'Пишу в самолёте');
  await expect(findMessage(page, 'Пишу в самолёте')).toBeVisible();
  await context.setOffline(false);

  const borisPage = await browser.newPage({ baseURL });
  await signIn(borisPage, boris.email, boris.password);
  await borisPage.getByRole('button', { name: /Анна Белова/ }).click();
  await expect(findMessage(borisPage, 'Пишу в самолёте')).toBeVisible({ timeout: 30_000 });
});

test('a message survives if the browser is killed as soon as the chat shows that it is being sent', async ({
  baseURL,
}) => {
  const [anna, boris] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Борис Лунин' }),
  ]);
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Привет!']);
  const killable = await createKillableBrowser();
  try {
    const startBrowser = async () => {
      const [context] = (await killable.start()).contexts();
      const page = await context!.newPage();
      await page.setViewportSize(WIDE.viewport);
      return page;
    };
    const firstPage = await startBrowser();
    const toUrl = (path: string) => new URL(path, baseURL).href;
    await signIn(firstPage, anna.email, anna.password, toUrl('/login'));
    await openChat(firstPage);
    await expect(findMessage(firstPage, 'Привет!')).toBeVisible();
    await firstPage.route('**/messages', (route) => route.abort());
    await firstPage.exposeFunction('onSendingShown', killable.kill);
    await firstPage.evaluate(() => {
      const log = document.querySelector('[role=log]')!;
      new MutationObserver(() => {
        if (log.querySelector('[aria-label="Отправляется"]')) {
          (window as unknown as { onSendingShown(): void }).onSendingShown();
        }
      }).observe(log, { subtree: true, childList: true, attributes: true });
    });
    const browserClosed = firstPage.waitForEvent('close');
    await composer(firstPage).pressSequentially('Успеть до темноты');
    const sendClicked = firstPage.getByRole('button', { name: 'Отправить' }).click();
    sendClicked.catch(() => {}); // the browser is killed before the click resolves
    await browserClosed;

    const secondPage = await startBrowser();
    await secondPage.goto(toUrl('/chats'));
    await openChat(secondPage);
    await expect(findMessage(secondPage, 'Успеть до темноты')).toHaveCount(1);
  } finally {
    await killable.dispose();
  }
});

test('the last known chats appear immediately, before their database is open', async ({ browser }) => {
  const { marina } = await openFriends(browser, { hasTouch: false });
  await marina.goBack();
  const row = chatRow(marina, 'Игорь Соколов');
  await expect(row).toBeVisible();
  await marina.waitForTimeout(2000); // they are saved a moment after a change
  await marina.route(/sql-worker/, () => {}); // the database never opens
  await marina.reload();
  await expect(row).toContainText('Привет!');

  await marina.unroute(/sql-worker/);
  await marina.reload();
  await row.click();
  await expect(marina.getByRole('log')).toContainText('Привет!');
});

test('with full storage, new messages are still displayed, along with a notice that they cannot be saved', async ({
  browser,
  baseURL,
}) => {
  const { anna, boris, context, page } = await openNewChat(browser, baseURL);
  const session = await context.newCDPSession(page);
  const { origin } = new URL(baseURL!);
  await session.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
  const longText = 'и ещё '.repeat(5000);
  const vera = await createUser(baseURL, { displayName: 'Вера Зимина' });
  const laterButton = page.getByRole('button', { name: 'Позже' });
  // In a chat that is not open: a busy browser would take half a minute to render so much text.
  while (!(await laterButton.isVisible()))
    await sendMessagesAs(baseURL, vera.username, anna.username, [longText]);
  await laterButton.click();
  await sendMessagesAs(baseURL, boris.username, anna.username, [longText, 'Последнее']);
  await expect(findMessage(page, 'Последнее')).toBeVisible();
  await expect(page.getByRole('log').getByRole('article')).toHaveCount(3);
});
