import { expect, type Page } from '@playwright/test';
import { mailedCode, newPerson, say } from './control.ts';
import { chatRow, newFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { finger } from './touch.ts';
import { openWindow } from './windows.ts';

const FAILED = 'Не удалось выполнить поиск. Проверьте подключение.';
const PHONE = { hasTouch: true, isMobile: true };

test('without a line nobody is said not to be there, and who was looked for comes with it', async ({
  browser,
  baseURL,
}) => {
  const [person, stranger] = await Promise.all([
    newPerson(baseURL),
    newPerson(baseURL, { displayName: `Виталина ${Date.now()}` }),
  ]);
  for (const window of [WIDE, PHONE]) {
    const page = await openWindow(browser, window);
    await signIn(page, person.email, person.password);
    await page.context().setOffline(true);
    const field = page.getByPlaceholder('Поиск чатов');
    // Two letters are looked for among open groups only.
    for (const text of ['щщ', stranger.displayName, `@${stranger.username}`]) {
      await field.fill(text);
      await expect(page.getByText(FAILED).first()).toBeInViewport(); // the next tab, out of view, says so as well
      await expect(page.getByText('Ваш поиск не дал результатов')).toHaveCount(0);
    }
    await page.context().setOffline(false);
    await expect(page.getByRole('button', { name: new RegExp(stranger.displayName) })).toBeVisible();
  }
});

async function setPhrase(page: Page, baseURL: string | undefined, email: string, phrase: string) {
  await page.goto('/profile/privacy');
  await page.getByRole('button', { name: /Фраза скрытых чатов/ }).click();
  await page.getByPlaceholder('Фраза', { exact: true }).fill(phrase);
  await page.getByPlaceholder('Повторите фразу').fill(phrase);
  await page.getByRole('button', { name: 'Получить код' }).click();
  await expect(page.getByPlaceholder('••••••')).toBeVisible();
  await page.getByPlaceholder('••••••').fill(await mailedCode(baseURL, email));
  await expect(page.getByText('Фраза сохранена')).toBeVisible();
}

test('a phrase that was set on the phone opens the hidden chats on the open laptop, and is not searched for', async ({
  browser,
  baseURL,
}) => {
  const { marina } = await newFriends(baseURL);
  const [phone, laptop] = await Promise.all([openWindow(browser, PHONE), openWindow(browser, WIDE)]);
  for (const page of [phone, laptop]) await signIn(page, marina.email, marina.password);
  const searches: string[] = [];
  laptop.on('request', (request) => {
    const { pathname, searchParams } = new URL(request.url());
    if (pathname.endsWith('/users/search')) searches.push(searchParams.get('name') ?? '');
  });

  await setPhrase(phone, baseURL, marina.email, 'морской бриз');
  // Known there now, so the chat is hidden at once.
  await chatRow(laptop, 'Игорь Соколов').click({ button: 'right' });
  await laptop.getByText('В скрытые чаты').click();
  await expect(chatRow(laptop, 'Игорь Соколов')).toHaveCount(0);
  await laptop.getByPlaceholder('Поиск чатов').fill('морской бриз');
  await expect(laptop.getByText('Папка скрытых чатов показана')).toBeVisible();
  expect(searches).toEqual([]);
});

test('a link of the app opens from its menu as it does by a tap', async ({ browser, baseURL }) => {
  const { igor, marina } = await newFriends(baseURL);
  await say(baseURL, igor.username, marina.username, [
    '[url=kestrup://group-invite?token=old]Наша группа[/url]',
  ]);
  const page = await openWindow(browser, PHONE);
  await signIn(page, marina.email, marina.password);
  await chatRow(page, 'Игорь Соколов').tap();
  const link = page.getByRole('log').getByText('Наша группа', { exact: true });
  await link.tap({ trial: true });
  const { x, y, width, height } = (await link.boundingBox())!;
  await (await finger(page)).hold({ x: x + width / 2, y: y + height / 2 });
  await page.getByRole('menuitem', { name: 'Открыть' }).tap();
  await expect(page).toHaveURL(/\/group-invite/);
});
