import { expect, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import {
  chatRow,
  composer,
  createFriends,
  goTo,
  pickFiles,
  setPins,
  setVisibility,
  signIn,
  typePin,
  WIDE,
} from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/**
 * Expects that the decoy PIN is not enough to take over the account or to turn the PIN off, even with the
 * password.
 */
async function expectAccountProtected(page: Page, password: string) {
  await page.getByRole('tab', { name: 'Профиль' }).click();
  await page.getByText('Аккаунт', { exact: true }).click();
  await page.getByPlaceholder('Email').fill('stranger@example.org');
  await page.getByRole('button', { name: 'Изменить', exact: true }).click();
  await expect(page.getByText(/проверьте (соединение|подключение)/i)).toBeVisible();
  await page.goBack();
  await page.getByText('Безопасность', { exact: true }).click();
  await page.getByRole('switch', { name: 'PIN-код' }).click();
  await page.getByLabel('Пароль', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Не удалось проверить — проверьте соединение')).toBeVisible();
}

/**
 * Expects that URLs from the real session, which remain in the browser's history, reveal no names or numbers.
 */
async function expectNoDataFromUrls(page: Page) {
  await goTo(page, '/calls/new?number=79990001122');
  await expect(page.getByPlaceholder('Имя, номер, @имя_пользователя')).toBeVisible();
  await goTo(page, '/group/join?chatId=1&title=Ночной%20дозор');
  await expect(page).toHaveURL(/\/chats$/);
  await expect(page.getByText('Ночной дозор')).toHaveCount(0);
}

/** Sends and edits messages in a decoy chat. They stay on the device, as if it were offline. */
async function writeAndEdit(page: Page) {
  await page
    .getByRole('button', { name: /Игорь|Ольга|Марина/ })
    .first()
    .click();
  await page.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).click();
  await page.getByRole('button', { name: '😀' }).click();
  await page.getByRole('button', { name: 'Отправить' }).click();
  await pickFiles(page, { 'Список.txt': 'хлеб' });
  await page.getByRole('button', { name: 'Отправить' }).click();
  await expect(page.getByRole('log').getByText('Список.txt')).toBeVisible();
  await page
    .getByText(/^(Договорились|Принято|С удовольствием)/)
    .last()
    .click({ button: 'right' });
  await page.getByText('Изменить', { exact: true }).click();
  await expect(page.getByText('Редактирование')).toBeVisible();
  await expect(page.getByText('добавить медиа')).toHaveCount(0);
  await composer(page).fill('Передумала');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Передумала').last()).toBeVisible();
  await expect(page.getByText('изм.')).toBeVisible();
  await page.goBack();
}

test('each PIN opens its own chats, and a user who forgot the PIN can sign in again with the password', async ({
  page,
  baseURL,
}) => {
  const anna = await createUser(baseURL, { displayName: 'Анна Белова' });
  await signIn(page, anna.email, anna.password);
  const realChat = page.getByRole('button', { name: /Уведомления/ });
  await expect(realChat).toBeVisible();

  await page.goto('/profile/security');
  const otherTab = await page.context().newPage();
  await otherTab.goto('/profile/security');
  await expect(otherTab.getByText('Запрашивать код при открытии')).toBeVisible();
  await setPins(page, anna.password, '1234', '9876');
  await expect(otherTab.getByText('Включён')).toBeVisible();
  await otherTab.close();

  await page.goto('/chats');
  await expect(page.getByText('Здравствуйте, Анна Белова!')).toBeVisible();
  await typePin(page, '9876');
  await expect(page.getByRole('button', { name: /Игорь|Ольга|Марина/ }).first()).toBeVisible();
  await expect(realChat).toHaveCount(0);
  await expectNoDataFromUrls(page);
  await writeAndEdit(page);
  await expectAccountProtected(page, anna.password);

  await page.goto('/chats');
  await typePin(page, '1234');
  await expect(realChat).toBeVisible();

  await page.reload();
  await expect(page.getByText('Здравствуйте, Анна Белова!')).toBeVisible();
  const wrongPinMessage = page.getByText('Неверный код');
  await expect(wrongPinMessage).toHaveCount(0);
  await typePin(page, '1111');
  await expect(wrongPinMessage).toBeVisible();
  const signOutButton = page.getByRole('button', { name: 'Выйти из аккаунта' });
  await signOutButton.click();
  await page.getByRole('button', { name: 'Отмена' }).click();
  await signOutButton.click();
  await page.getByRole('button', { name: 'Выход', exact: true }).click();
  await expect(page.getByText('С возвращением, Анна!')).toBeVisible();
  await signIn(page, anna.email, anna.password);
  await expect(realChat).toBeVisible();
});

for (const [device, width, height] of [
  ['a phone in landscape orientation', 740, 330],
  ['a zoomed-in browser on a phone', 180, 360],
] as const) {
  test(`${device} accepts a new PIN and unlocks with it`, async ({ browser, baseURL }) => {
    const anna = await createUser(baseURL);
    const page = await openWindow(browser, { viewport: { width, height }, hasTouch: true });
    await signIn(page, anna.email, anna.password);
    await page.goto('/profile/security');
    await setPins(page, anna.password, '1470', '0852');
    await page.goto('/chats');
    await expect(page.getByRole('button', { name: 'Выйти из аккаунта' })).toBeInViewport({ ratio: 1 });
    await typePin(page, '1470');
    await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
  });
}

interface MockState {
  /** Milliseconds by which the page's clock is ahead. */
  clockOffsetMs: number;
  badge: number;
  notifications: Set<object>;
}

/**
 * Records the notifications and the badge of a page, and lets its clock be moved forward. Runs in the page.
 */
function mockNotifications() {
  const mockState = window as unknown as MockState;
  Object.assign(mockState, { clockOffsetMs: 0, badge: 0, notifications: new Set() });
  const getRealTime = Date.now;
  Date.now = () => getRealTime() + mockState.clockOffsetMs;
  class Notification {
    static permission = 'granted';
    constructor() {
      mockState.notifications.add(this);
    }
    close() {
      mockState.notifications.delete(this);
    }
  }
  const setAppBadge = async (count: number) => {
    mockState.badge = count;
  };
  Object.assign(window, { Notification });
  Object.assign(navigator, { setAppBadge, clearAppBadge: () => setAppBadge(0) });
}

/** Moves the tab's clock forward, by default far enough to lock the app, which takes three minutes. */
const advanceClock = (page: Page, minutes = 4) =>
  page.evaluate((ms) => {
    (window as unknown as MockState).clockOffsetMs += ms;
  }, minutes * 60_000);

const readNotifications = (page: Page) =>
  page.evaluate(() => {
    const { badge, notifications } = window as unknown as MockState;
    return { badge, notifications: notifications.size };
  });

test('tabs lock together, and a PIN entered in one of them opens the same chats in all', async ({
  page,
  baseURL,
}) => {
  const [anna, boris] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Борис Ким' }),
  ]);
  const context = page.context();
  await context.addInitScript(mockNotifications);
  await signIn(page, anna.email, anna.password);
  await page.goto('/profile/security');
  await setPins(page, anna.password, '1234', '9876');
  const otherTab = await context.newPage();
  await otherTab.goto('/chats');
  await typePin(otherTab, '1234');
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Привет']);
  await expect(chatRow(otherTab, 'Борис Ким')).toBeVisible();
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Код от сейфа 4711']);
  // There may be only one notification for the two messages: a new tab reconnects once the server knows its
  // device, and a message that arrives at that moment only updates the badge.
  const hasNotifications = async () => {
    const { badge, notifications } = await readNotifications(otherTab);
    return badge === 2 && notifications > 0;
  };
  await expect.poll(hasNotifications).toBe(true);

  const tabs = [page, otherTab];
  const lockScreen = (tab: Page) => tab.getByText('Здравствуйте, Анна Белова!');
  const hideTabsFor = async (minutes: number) => {
    for (const tab of tabs) await setVisibility(tab, 'hidden');
    for (const tab of tabs) await advanceClock(tab, minutes);
    await setVisibility(page, 'visible');
  };
  const hideTabsUntilLocked = async () => {
    await hideTabsFor(4);
    for (const tab of tabs) await expect(lockScreen(tab)).toBeVisible();
  };

  await hideTabsFor(1);
  await page.waitForTimeout(500); // a lock would appear immediately
  for (const tab of tabs) await expect(lockScreen(tab)).toHaveCount(0);
  await setVisibility(otherTab, 'visible');

  // Using one tab keeps the others unlocked.
  await setVisibility(page, 'hidden');
  for (let minute = 0; minute < 4; minute++) {
    for (const tab of tabs) await advanceClock(tab, 1);
    await otherTab.keyboard.press('Shift');
  }
  await setVisibility(page, 'visible');
  await page.waitForTimeout(500); // a lock would appear immediately
  for (const tab of tabs) await expect(lockScreen(tab)).toHaveCount(0);

  await hideTabsUntilLocked();
  await typePin(page, '1234');
  await expect(lockScreen(otherTab)).toHaveCount(0);
  await setVisibility(otherTab, 'visible'); // without asking for the PIN again
  await expect(chatRow(otherTab, 'Борис Ким')).toBeVisible();
  await chatRow(otherTab, 'Борис Ким').click();
  await expect(otherTab.getByText('Код от сейфа 4711').first()).toBeVisible();

  await hideTabsUntilLocked();
  await typePin(page, '9876');
  const findDecoyChats = (tab: Page) => chatRow(tab, '').filter({ hasText: /Игорь|Ольга|Марина/ });
  for (const tab of tabs) {
    await expect(findDecoyChats(tab).first()).toBeVisible();
    await expect(tab.getByText(/Борис|4711/)).toHaveCount(0);
  }
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Ты где?']);
  await page.waitForTimeout(1000); // the message arrives well before that
  for (const tab of tabs) expect(await readNotifications(tab)).toEqual({ badge: 0, notifications: 0 });

  const newTab = await context.newPage();
  await newTab.goto('/chats');
  await typePin(newTab, '1234');
  for (const tab of [newTab, ...tabs]) {
    await expect(chatRow(tab, 'Борис Ким')).toBeVisible();
    await expect(findDecoyChats(tab)).toHaveCount(0);
  }
});

test('locked content cannot be found or copied, and everything is back after unlocking', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Код от сейфа 4711']);
  const page = await openWindow(browser, WIDE);
  await page.addInitScript(mockNotifications);
  await signIn(page, igor.email, igor.password);
  await page.goto('/profile/security');
  await setPins(page, igor.password, '1234', '9876');
  await page.goto('/chats');
  await typePin(page, '1234');
  await chatRow(page, 'Марина Ветрова').click();
  await composer(page).fill('Наш сейф');
  await page.getByRole('button', { name: 'Прикрепить' }).click();
  const sheet = page.getByRole('dialog').filter({ hasText: 'Внутреннее хранилище' });
  await expect(sheet).toBeVisible();

  await setVisibility(page, 'hidden');
  await advanceClock(page);
  await setVisibility(page, 'visible');
  await expect(page.getByText('Здравствуйте, Игорь Соколов!')).toBeVisible();
  await page.keyboard.press('Control+A');
  const selected = await page.evaluate(() => String(getSelection()));
  const visibleText = selected + (await page.locator('body').innerText());
  expect(visibleText).toContain('Здравствуйте');
  expect(visibleText).not.toMatch(/4711|сейф|Марина|хранилище/);
  await expect(page.getByRole('dialog')).toHaveCount(1);

  await typePin(page, '1234');
  await expect(sheet).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByText('Код от сейфа 4711').last()).toBeVisible();
  await expect(composer(page)).toHaveText('Наш сейф');
});
