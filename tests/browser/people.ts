import { setTimeout as sleep } from 'node:timers/promises';
import { isDeepStrictEqual } from 'node:util';
import { type Browser, type BrowserContextOptions, expect, type Locator, type Page } from '@playwright/test';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import { DEMO_PASSWORD } from './environment.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/** Windows opened without these options are as narrow as a phone. */
export const WIDE = { viewport: { width: 1280, height: 800 } };

/** The demo users; server/demo has their chats. */
export type DemoPerson =
  'marina_v' | 'igor_sokolov' | 'sonya_klim' | 'timur_a' | 'pyotr_zimin' | 'lena_orlova';

export async function signIn(page: Page, email: string, password = DEMO_PASSWORD, path = '/login') {
  await page.goto(path);
  await page.getByPlaceholder('Email или телефон').fill(email);
  await page.getByPlaceholder('Пароль').fill(password);
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  // Password checks are slow on purpose, and even slower beside other tests.
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible({ timeout: 30_000 });
}

/** Opens a separate window, and signs in as a demo user. */
export async function openAs(
  browser: Browser,
  person: DemoPerson,
  options: BrowserContextOptions = {},
): Promise<Page> {
  const page = await openWindow(browser, options);
  await signIn(page, `${person}@example.com`);
  return page;
}

/** Starts a bot as a new user. */
export async function startBot(page: Page, username: string, name: string) {
  const person = await createUser(test.info().project.use.baseURL);
  await signIn(page, person.email, person.password);
  await page.getByPlaceholder('Поиск чатов').fill(username);
  await page.getByText(`${name} (@${username})`).click();
  await page.getByRole('button', { name: 'Начать', exact: true }).click();
}

/** Creates two users with a chat that no other test writes to. */
export async function createFriends(pageUrl: string | undefined) {
  const [igor, marina] = await Promise.all([
    createUser(pageUrl, { displayName: 'Игорь Соколов' }),
    createUser(pageUrl, { displayName: 'Марина Ветрова' }),
  ]);
  await sendMessagesAs(pageUrl, marina.username, igor.username, ['Привет!']);
  return { igor, marina };
}

/** Creates Igor and Marina, and a group that Igor owns. */
export async function createGroup(pageUrl: string | undefined) {
  const { igor, marina } = await createFriends(pageUrl);
  const { conversation } = await callApiAs<{ conversation: { id: string } }>(
    pageUrl,
    igor.username,
    'POST',
    '/conversations/group',
    { memberIds: [marina.userId] },
  );
  return { igor, marina, groupId: conversation.id };
}

interface FriendsOptions {
  hasTouch?: boolean;
  /** Runs in their windows before the app does. */
  prepare?(): void;
}

/** Creates Igor and Marina, and opens their chat in a wide window for him and a phone-sized one for her. */
export async function openFriends(browser: Browser, { hasTouch = true, prepare }: FriendsOptions = {}) {
  const friends = await createFriends(test.info().project.use.baseURL);
  const [igor, marina] = await Promise.all([openWindow(browser, WIDE), openWindow(browser, { hasTouch })]);
  if (prepare) for (const page of [igor, marina]) await page.addInitScript(prepare);
  await Promise.all([
    signIn(igor, friends.igor.email, friends.igor.password),
    signIn(marina, friends.marina.email, friends.marina.password),
  ]);
  await igor.getByRole('button', { name: /Марина Ветрова/ }).click();
  await marina.getByRole('button', { name: /Игорь Соколов/ }).click();
  await expect(composer(marina)).toBeVisible();
  return { igor, marina, friends };
}

/** Finds a chat only in the list: an open chat also contains its name. */
export const chatRow = (page: Page, name: string) =>
  page.locator('[id^=chat-row-]').filter({ hasText: name });

/** Returns the server's unread count for a chat, which is identified by its row in the list. */
export async function countUnread(pageUrl: string | undefined, username: string, row: Locator) {
  const path = `/conversations/${(await row.getAttribute('id'))!.replace('chat-row-', '')}`;
  type ChatResponse = { conversation: { unreadCount: number } };
  return (await callApiAs<ChatResponse>(pageUrl, username, 'GET', path)).conversation.unreadCount;
}

/** Navigates like a link or the back button, without reloading the app. */
export const goTo = (page: Page, path: string) =>
  page.evaluate((to) => {
    history.pushState({ id: to }, '', to);
    dispatchEvent(new PopStateEvent('popstate'));
  }, path);

/** Finds the messages of the open chat. */
export const timeline = (page: Page) => page.getByRole('log');

export const composer = (page: Page) => page.getByRole('textbox', { name: 'Сообщение' });

/**
 * Finds the timer of a recording that has run for at least a second. Accepts any later time as well, because
 * a busy page may skip a second.
 */
export const recordingTimer = (container: Page | Locator) => container.getByText(/^0:(?!00)\d\d$/);

export async function send(page: Page, text: string) {
  await composer(page).pressSequentially(text);
  await page.keyboard.press('Enter');
}

/** Uses touch except for the first click: two quick taps in the same place are a double tap. */
export async function openPollForm(page: Page) {
  await page.getByRole('button', { name: 'Прикрепить' }).click();
  await page.getByRole('tab', { name: 'Опрос' }).tap();
}

export async function typePin(page: Page, pin: string) {
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click();
}

/** Sets both PINs on the security page. */
export async function setPins(page: Page, password: string, pin: string, decoyPin: string) {
  await page.getByRole('switch', { name: 'PIN-код' }).click();
  await page.getByLabel('Пароль', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Придумайте PIN-код')).toBeVisible();
  await typePin(page, pin);
  await expect(page.locator('[aria-live]').getByText('Повторите PIN-код')).toBeVisible();
  await typePin(page, pin);
  await expect(page.getByText('Фейковый PIN-код')).toBeVisible();
  await typePin(page, decoyPin);
  await typePin(page, decoyPin);
  await expect(page.getByText('Включён')).toBeVisible();
}

/** Attaches text files with these names to the message being written. */
export async function pickFiles(
  page: Page,
  files: Record<string, string>,
  { opener = 'Прикрепить', source = 'Внутреннее хранилище' } = {},
) {
  await page.getByRole('button', { name: opener }).click();
  const fileChooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: source }).click();
  await (await fileChooser).setFiles(
    Object.entries(files).map(([name, text]) => ({
      name,
      mimeType: 'text/plain',
      buffer: Buffer.from(text),
    })),
  );
  await expect(page.getByText(Object.keys(files)[0]!).last()).toBeVisible();
  await expect(composer(page)).toBeFocused(); // until then, Enter would open the attachment sheet again
}

/**
 * Lets the next request to this URL reach the server, but drops its response. Requests that are safe to
 * repeat are retried automatically: the user only notices if the response to the retry is lost, too
 * (`times` 2).
 */
export const dropResponse = (page: Page, path: string, times = 1) =>
  page.route(
    path,
    async (route) => {
      await route.fetch();
      await route.abort();
    },
    { times },
  );

/** Reloads the page, and cancels when the browser asks for confirmation. */
export async function cancelReload(page: Page) {
  const dialogShown = page.waitForEvent('dialog');
  await page.evaluate(() => void setTimeout(() => location.reload()));
  const dialog = await dialogShown;
  expect(dialog.type()).toBe('beforeunload');
  await dialog.dismiss();
}

/** Returns a value once it has stopped changing. */
export async function waitUntilStable<Value>(readValue: () => Promise<Value>): Promise<Value> {
  let previous = await readValue();
  for (;;) {
    await sleep(200);
    const current = await readValue();
    if (isDeepStrictEqual(current, previous)) return current;
    previous = current;
  }
}

/** Simulates switching to the tab of the page, or away from it. */
export const setVisibility = (page: Page, state: 'visible' | 'hidden') =>
  page.evaluate((visibilityState) => {
    Object.defineProperty(document, 'visibilityState', { value: visibilityState, configurable: true });
    document.dispatchEvent(new Event('visibilitychange'));
  }, state);
