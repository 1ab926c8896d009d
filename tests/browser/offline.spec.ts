import { expect, type Locator, type Page } from '@playwright/test';
import { callApiAs, createUser, getMailedCode, sendMessagesAs } from './control.ts';
import { chatRow, createFriends, goTo, openFriends, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';
import { openWindow } from './windows.ts';

const SEARCH_FAILED = 'Не удалось выполнить поиск. Проверьте подключение.';
const PHONE = { hasTouch: true, isMobile: true };

test('an offline search reports an error instead of no results, and shows the results once back online', async ({
  browser,
  baseURL,
}) => {
  const [person, stranger] = await Promise.all([
    createUser(baseURL),
    createUser(baseURL, { displayName: `Виталина ${Date.now()}` }),
  ]);
  for (const windowOptions of [WIDE, PHONE]) {
    const page = await openWindow(browser, windowOptions);
    await signIn(page, person.email, person.password);
    await page.context().setOffline(true);
    const searchField = page.getByPlaceholder('Поиск чатов');
    // Two letters are too short to search for users: only the request for open groups fails.
    for (const text of ['щщ', stranger.displayName, `@${stranger.username}`]) {
      await searchField.fill(text);
      // The next tab also contains it, out of view.
      await expect(page.getByText(SEARCH_FAILED).first()).toBeInViewport();
      await expect(page.getByText('Ваш поиск не дал результатов')).toHaveCount(0);
    }
    await page.context().setOffline(false);
    await expect(page.getByRole('button', { name: new RegExp(stranger.displayName) })).toBeVisible();
  }
});

test('a screen whose script cannot load offline can be left, and appears once back online', async ({
  browser,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  for (const windowOptions of [WIDE, {}]) {
    const page = await openWindow(browser, windowOptions);
    await signIn(page, igor.email, igor.password);
    const openForm = async () => {
      await page.getByRole('button', { name: 'Меню', exact: true }).click();
      await page.getByRole('menuitem', { name: 'Создать канал' }).click();
    };
    await page.context().setOffline(true);
    await openForm();
    await page.getByRole('button', { name: 'Назад' }).click();
    await expect(page).toHaveURL(/\/chats$/);
    await openForm();
    await page.context().setOffline(false);
    await expect(page.getByPlaceholder('Название канала')).toBeVisible();
  }
});

test('an emoji sent offline appears immediately', async ({ browser }) => {
  const { igor } = await openFriends(browser);
  await igor.context().setOffline(true);
  await send(igor, '😘');
  await expect(igor.getByRole('log').getByText('😘')).toBeVisible();
});

async function setHiddenChatsPhrase(page: Page, baseURL: string | undefined, email: string, phrase: string) {
  await page.goto('/profile/privacy');
  await page.getByRole('button', { name: /Фраза скрытых чатов/ }).click();
  await page.getByPlaceholder('Фраза', { exact: true }).fill(phrase);
  await page.getByPlaceholder('Повторите фразу').fill(phrase);
  await page.getByRole('button', { name: 'Получить код' }).click();
  await expect(page.getByPlaceholder('••••••')).toBeVisible();
  await page.getByPlaceholder('••••••').fill(await getMailedCode(baseURL, email));
  await expect(page.getByText('Фраза сохранена')).toBeVisible();
}

test('a phrase for hidden chats set on a phone reveals them on an open laptop, and is not sent as a user search', async ({
  browser,
  baseURL,
}) => {
  const { marina } = await createFriends(baseURL);
  const [phone, laptop] = await Promise.all([openWindow(browser, PHONE), openWindow(browser, WIDE)]);
  for (const page of [phone, laptop]) await signIn(page, marina.email, marina.password);
  const searches: string[] = [];
  laptop.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url());
    if (pathname.endsWith('/users/search')) searches.push(searchParams.get('name') ?? '');
  });

  await setHiddenChatsPhrase(phone, baseURL, marina.email, 'морской бриз');
  // The laptop knows the phrase by now, so the chat is hidden immediately.
  await chatRow(laptop, 'Игорь Соколов').click({ button: 'right' });
  await laptop.getByText('В скрытые чаты').click();
  await expect(chatRow(laptop, 'Игорь Соколов')).toHaveCount(0);
  await laptop.getByPlaceholder('Поиск чатов').fill('морской бриз');
  await expect(laptop.getByText('Папка скрытых чатов показана')).toBeVisible();
  expect(searches).toEqual([]);
});

test('a link to a screen of the app can be opened from its long-press menu', async ({ browser, baseURL }) => {
  const { igor, marina } = await createFriends(baseURL);
  await sendMessagesAs(baseURL, igor.username, marina.username, [
    '[url=kestrup://group-invite?token=old]Наша группа[/url]',
  ]);
  const page = await openWindow(browser, PHONE);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Игорь Соколов').tap();
  const link = page.getByRole('log').getByText('Наша группа', { exact: true });
  await link.tap({ trial: true });
  const { x, y, width, height } = (await link.boundingBox())!;
  await (await createFinger(page)).hold({ x: x + width / 2, y: y + height / 2 });
  await page.getByRole('menuitem', { name: 'Открыть' }).tap();
  await expect(page).toHaveURL(/\/group-invite/);
});

/** Creates a stranger, and Anna, who has a child, a contact, and a space with a group. */
async function createPageContents(baseURL: string | undefined) {
  const [anna, liza, boris, stranger] = await Promise.all([
    createUser(baseURL),
    createUser(baseURL, { displayName: 'Лиза', birthday: '2014-04-01' }),
    createUser(baseURL, { displayName: 'Борис Ильин' }),
    createUser(baseURL, { displayName: 'Гоша Ларин' }),
  ]);
  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(baseURL, anna.username, method, path, body);
  await callApi('POST', '/parental/children/link/request-code', { email: liza.email });
  await callApi('POST', '/parental/children/link', {
    email: liza.email,
    code: await getMailedCode(baseURL, liza.email),
  });
  const space = await callApi<{ id: string }>('POST', '/spaces', {});
  const { token } = await callApi<{ token: string }>('GET', `/spaces/${space.id}/invite-link`);
  await callApiAs(baseURL, boris.username, 'POST', `/space-invite-links/${token}/accept`);
  await callApi('POST', `/contacts/${boris.userId}`);
  const group = { memberIds: [boris.userId], spaceId: space.id };
  const createdGroup = await callApi<{ conversation: { id: string } }>('POST', '/conversations/group', group);
  return { anna, liza, stranger, spaceId: space.id, chatId: createdGroup.conversation.id };
}

for (const [screen, windowOptions] of Object.entries({ wide: WIDE, phone: PHONE })) {
  test(`pages opened offline load automatically once back online, on a ${screen} screen`, async ({
    browser,
    baseURL,
  }) => {
    const { anna, liza, stranger, spaceId, chatId } = await createPageContents(baseURL);
    const page = await openWindow(browser, windowOptions);
    await signIn(page, anna.email, anna.password);
    const pages: [path: string, content: Locator, tab?: string][] = [
      ['/contacts', page.getByRole('button', { name: /Борис Ильин/ }), 'Пространство'],
      ['/profile/privacy', page.getByRole('button', { name: /^Сообщения Все/ })],
      [`/profile/${stranger.userId}`, page.getByText(stranger.displayName)],
      ['/profile/parental', page.getByRole('button', { name: /Лиза/ })],
      [`/profile/parental-child?childId=${liza.userId}`, page.getByText(liza.email)],
      ['/profile/devices', page.getByText('Подключить устройство')],
      [`/group/edit?chatId=${chatId}`, page.getByPlaceholder('Название группы')],
      [`/group/topics?chatId=${chatId}`, page.getByRole('switch', { name: 'Включить темы' })],
      [`/space/edit?spaceId=${spaceId}`, page.getByPlaceholder('Название пространства')],
      [`/space/auto-join-groups?spaceId=${spaceId}`, page.getByRole('checkbox')],
      [`/space/add-member?spaceId=${spaceId}`, page.getByPlaceholder('Имя, username или телефон')],
    ];
    const isApiUrl = ({ port }: URL) => Number(port) === Number(new URL(baseURL!).port) + 1;
    for (const [path, content, tab] of pages) {
      // Blocks only the API: the scripts of a page come from another server, or from the device if the app is
      // installed.
      await page.route(isApiUrl, (route) => route.abort());
      await goTo(page, path);
      if (tab) await page.getByRole('tab', { name: tab }).click();
      const retryButton = page.getByRole('button', { name: 'Повторить' }).filter({ visible: true });
      await expect(retryButton, path).toBeInViewport();
      await page.unroute(isApiUrl);
      // The browser notifies the page that it is back online, sometimes before requests succeed.
      await expect(async () => {
        await page.context().setOffline(true);
        await page.context().setOffline(false);
        await expect(content.filter({ visible: true }).last(), path).toBeInViewport({ timeout: 5000 });
      }).toPass();
      await expect(retryButton, path).toHaveCount(0);
    }
  });
}
