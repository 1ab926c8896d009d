import { type Browser, expect, type Page, type Route } from '@playwright/test';
import { sendEncryptedFile } from '../helpers/encrypted-files.ts';
import { createUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, createFriends, setPins, signIn, typePin, WIDE } from './people.ts';
import { dropPhotos } from './photos.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const LOCATION = ' LOC1 {"la":55.75,"lo":37.61,"a":"Старая площадь"}';
const CONTACT = ' CONTACT1 {"n":"Пётр Зимин","p":["+79990001122"]}';
const POLL = ' POLL1 {"q":"Куда идём?","o":[{"t":"В лес"},{"t":"К озеру"}],"m":0,"n":1}';
const VISIBLE_TEXTS = ['Вот всё, что есть', 'план.txt', 'Старая площадь', 'Пётр Зимин', 'Куда идём?'];

const inChat = (page: Page, text: string) => page.getByRole('log').getByText(text, { exact: true });

test('messages of every kind are forwarded to two chats once, even if one file failed at first', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const others = await Promise.all(
    ['Тимур Ахметов', 'Лена Орлова'].map((displayName) => createUser(baseURL, { displayName })),
  );
  for (const other of others) await sendMessagesAs(baseURL, other.username, igor.username, ['Я тут']);
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Вот всё, что есть']);
  const description = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const };
  await sendEncryptedFile(baseURL, marina.username, igor.userId, description, 5, () => Buffer.from('Plan!'));
  await sendMessagesAs(baseURL, marina.username, igor.username, [LOCATION, CONTACT, POLL]);

  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await inChat(page, VISIBLE_TEXTS[0]!).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Выбрать' }).click();
  // While messages are being selected, an overlay takes the clicks.
  for (const text of VISIBLE_TEXTS.slice(1)) await inChat(page, text).click({ force: true });
  await expect(page.getByText('Выбрано 5')).toBeVisible();
  await page.getByRole('button', { name: 'Переслать' }).click();

  const screen = page.getByRole('dialog');
  await screen.getByRole('button', { name: /Тимур Ахметов/ }).click();
  await screen.getByPlaceholder('Добавить подпись').fill('На [i]субботу[/i]');
  await screen.getByRole('button', { name: /Лена Орлова/ }).click();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: 'Отмена', exact: true }).click();
  await expect(screen.getByText('2 получателя')).toBeVisible();
  expect(page.url()).not.toContain('LOC1');
  // Each request is repeated once, so this fails for only one of the two chats.
  await page.route('**/attachments/*/forward', (route) => route.abort(), { times: 3 });
  await screen.getByRole('button', { name: 'Отправить' }).click();
  await expect(screen.getByText(/Не удалось переслать сообщение/)).toBeVisible();
  await screen.getByRole('button', { name: 'Отправить' }).click();
  await expect(page.getByText('Сообщения пересланы')).toBeVisible();
  await expect(screen).toHaveCount(0);

  for (const { email, password } of others) {
    const reader = await openWindow(browser);
    await signIn(reader, email, password);
    await reader.getByRole('button', { name: /Игорь Соколов/ }).click();
    for (const text of ['На [i]субботу[/i]', ...VISIBLE_TEXTS])
      await expect(inChat(reader, text)).toHaveCount(1);
    await expect(reader.getByText('Переслано от Марина Ветрова')).toHaveCount(VISIBLE_TEXTS.length);
  }
});

/** Opens Igor's chat with Marina, and creates another user he can forward messages to. */
async function openChatToForward(browser: Browser, baseURL: string | undefined) {
  const { igor, marina } = await createFriends(baseURL);
  const lena = await createUser(baseURL, { displayName: 'Лена Орлова' });
  await sendMessagesAs(baseURL, lena.username, igor.username, ['Я тут']);
  await sendMessagesAs(baseURL, marina.username, igor.username, ['Это всем']);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  return { igor, lena, page };
}

test('after a reload while choosing chats, the user is asked to select the messages again', async ({
  browser,
  baseURL,
}) => {
  const { page } = await openChatToForward(browser, baseURL);
  await inChat(page, 'Это всем').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Переслать' }).click();
  const screen = page.getByRole('dialog');
  await expect(screen.getByRole('button', { name: /Лена Орлова/ })).toBeVisible();
  await expect(screen.getByRole('alert')).toHaveCount(0);
  await page.reload();
  await expect(screen.getByRole('alert')).toContainText('выберите сообщения ещё раз');
});

test('forwarding from an album sends only the photo in view', async ({ browser, baseURL }) => {
  const { lena, page } = await openChatToForward(browser, baseURL);
  await dropPhotos(composer(page), 3);
  await page.getByRole('button', { name: 'Отправить', exact: true }).click();
  const photos = (reader: Page) => reader.getByRole('log').getByRole('button', { name: /^Фото( \d+)?$/ });
  await expect(photos(page)).toHaveCount(3);
  await photos(page).nth(1).click();
  await page.getByRole('button', { name: 'Переслать', exact: true }).click();
  const screen = page.getByRole('dialog');
  await screen.getByRole('button', { name: /Лена Орлова/ }).click();
  await screen.getByRole('button', { name: 'Отправить' }).click();
  await expect(page.getByText(/пересл/).first()).toBeVisible();

  const reader = await openWindow(browser);
  await signIn(reader, lena.email, lena.password);
  await reader.getByRole('button', { name: /Игорь Соколов/ }).click();
  await expect(photos(reader)).toHaveCount(1);
});

test('the chats to choose from keep their positions when a message arrives', async ({ browser, baseURL }) => {
  const { igor, lena, page } = await openChatToForward(browser, baseURL);
  await inChat(page, 'Это всем').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Переслать' }).click();
  const rows = page.getByRole('dialog').locator('[id^=chat-row-]');
  await expect(rows).toContainText(['Марина Ветрова', 'Лена Орлова']);
  await sendMessagesAs(baseURL, lena.username, igor.username, ['И ещё вот что']);
  await expect(rows).toContainText(['Это всем', 'И ещё вот что']);
});

test('a screen opens even if its script fails to load at the first attempt', async ({ browser, baseURL }) => {
  const { igor } = await createFriends(baseURL);
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  let wasAborted = false;
  const abortRequest = (route: Route) => {
    wasAborted = true;
    return route.abort();
  };
  await page.route(/\/forward-\w+\.js/, abortRequest, { times: 1 });
  await inChat(page, 'Привет!').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Переслать' }).click();
  await expect(page.getByRole('dialog').getByRole('button', { name: /Марина Ветрова/ })).toBeVisible();
  expect(wasAborted).toBe(true);
});

test('a file being forwarded when the decoy PIN is entered is sent afterwards, and the open chat stays open', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina } = await createFriends(baseURL);
  const description = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const };
  await sendEncryptedFile(baseURL, marina.username, igor.userId, description, 5, () => Buffer.from('Plan!'));
  const page = await openWindow(browser, WIDE);
  await signIn(page, igor.email, igor.password);
  await page.goto('/profile/security');
  await setPins(page, igor.password, '1234', '9876');
  await page.goto('/chats');
  await typePin(page, '1234');
  await chatRow(page, 'Марина Ветрова').click();
  await page.getByRole('log').getByRole('button', { name: 'план.txt' }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Переслать' }).click();
  const screen = page.getByRole('dialog');
  await screen.getByRole('button', { name: /Марина Ветрова/ }).click();
  const { promise: released, resolve: release } = Promise.withResolvers<void>();
  await page.route('**/attachments/*/forward', (route) => released.then(() => route.continue()));
  const requested = page.waitForRequest('**/attachments/*/forward');
  await screen.getByRole('button', { name: 'Отправить' }).click();
  await requested;

  for (const pin of ['9876', '1234']) {
    const otherTab = await page.context().newPage();
    await otherTab.goto('/chats');
    await typePin(otherTab, pin);
    await expect(chatRow(page, 'Марина Ветрова')).toHaveCount(pin === '1234' ? 1 : 0);
    await otherTab.close();
  }
  await page.setViewportSize({ width: 390, height: 844 });
  await chatRow(page, 'Марина Ветрова').click();
  await expect(composer(page)).toBeVisible();
  release();
  await expect(inChat(page, 'план.txt')).toHaveCount(2);
  await page.waitForTimeout(500); // the chat would close immediately
  await expect(composer(page)).toBeVisible();
});
