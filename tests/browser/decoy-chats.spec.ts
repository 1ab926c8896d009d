import { expect, type Page } from '@playwright/test';
import { callApiAs, createUser, sendMessagesAs } from './control.ts';
import { chatRow, composer, goTo, setPins, signIn, typePin } from './people.ts';
import { test } from './test.ts';

const REAL_DATA = /Борис|4711/;

/**
 * URLs that the back button, a bookmark or a link may still open after a real session. CHAT stands for
 * the ID of the real chat, and PERSON for that of the other user in it.
 */
const PATHS = [
  ...['chats', 'feed', 'calls', 'contacts', 'profile', 'chats/archived', 'chats/secret', 'chats/new-group'],
  ...['profile/spaces', 'profile/blocked', 'profile/devices', 'profile/storage', 'profile/secretaries'],
  ...['profile/privacy', 'profile/parental', 'feed-muted', 'calls/new', 'share', 'chats/CHAT'],
  ...['chats/scheduled?chatId=CHAT', 'group/details?chatId=CHAT', 'group/saved?chatId=CHAT'],
  ...['group/topics?chatId=CHAT', 'profile/PERSON', 'profile/edit-contact?userId=PERSON'],
];

async function openPage(page: Page, path: string) {
  await goTo(page, path);
  await page.waitForTimeout(500); // nothing may appear late
}

const inChat = (page: Page, text: string | RegExp) => page.getByRole('log').getByText(text);

async function openMessageMenu(page: Page, text: string | RegExp) {
  await inChat(page, text).last().click({ button: 'right' });
}

async function muteChat(page: Page) {
  await page.getByRole('button', { name: 'Меню чата' }).click();
  await page.getByRole('menuitem', { name: 'Уведомления' }).click();
  await page.getByRole('menuitem', { name: 'Выключить на время…' }).click();
  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(page.getByText('Уведомления выключены')).toBeVisible();
}

test('behind the decoy PIN, chats behave like any others, and nothing real is visible or changed', async ({
  page,
  baseURL,
}) => {
  const [anna, boris] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Борис Ким' }),
  ]);
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Код от сейфа 4711']);
  await signIn(page, anna.email, anna.password);
  await chatRow(page, 'Борис Ким').click();
  await expect(inChat(page, 'Код от сейфа 4711')).toBeVisible();
  const chatId = new URL(page.url()).pathname.split('/').at(-1)!;
  const readServerState = async () =>
    JSON.stringify([
      await callApiAs(baseURL, anna.username, 'GET', `/conversations/${chatId}`),
      await callApiAs(baseURL, anna.username, 'GET', `/conversations/${chatId}/messages`),
      await callApiAs(baseURL, anna.username, 'GET', '/contacts'),
    ]).replace(/"(lastSeenAt|isOnline|updatedAt)":[^,}]*/g, '');
  await page.goto('/profile/security');
  await setPins(page, anna.password, '1234', '9876');
  const initialServerState = await readServerState();

  await page.goto('/chats');
  await typePin(page, '9876');
  const decoyChats = chatRow(page, '').filter({ hasText: /Игорь|Ольга|Марина/ });
  await expect(decoyChats.first()).toBeVisible();
  const typeErrors: string[] = [];
  page.on('console', (message) => {
    if (message.text().includes('TypeError')) typeErrors.push(message.text());
  });
  for (const path of PATHS) {
    await openPage(page, `/${path.replace('CHAT', chatId).replace('PERSON', boris.userId)}`);
    expect(await page.locator('body').innerText(), path).not.toMatch(REAL_DATA);
  }
  expect(typeErrors).toEqual([]);

  await openPage(page, '/chats');
  const chatCount = await decoyChats.count();
  await decoyChats.first().click();
  await composer(page).fill('Всё в силе?');
  await page.keyboard.press('Enter');
  await expect(inChat(page, 'Всё в силе?')).toBeVisible();
  const [word] = /посылку|дачу|театр/.exec(await page.getByRole('log').innerText())!;
  const decoyReply = /^(Договорились|Принято|С удовольствием)/;
  await openMessageMenu(page, decoyReply);
  await page.getByText('Удалить', { exact: true }).first().click();
  await page.getByRole('button', { name: 'Удалить', exact: true }).last().click();
  await expect(inChat(page, decoyReply)).toHaveCount(0);
  await muteChat(page);
  await page.goBack();

  // In the list, every chat but this one still ends with such a reply. The search finds text from this chat.
  await expect(decoyChats.filter({ hasText: /Договорились|Принято|С удовольствием/ })).toHaveCount(
    chatCount - 1,
  );
  await page.getByPlaceholder('Поиск чатов').fill(word);
  await expect(page.getByRole('button', { name: new RegExp(word) })).toBeVisible();
  expect(await readServerState()).toBe(initialServerState);

  await page.reload();
  await typePin(page, '1234');
  await chatRow(page, 'Борис Ким').click();
  await expect(inChat(page, 'Код от сейфа 4711')).toBeVisible();
  await expect(decoyChats).toHaveCount(0);
});
