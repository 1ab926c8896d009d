import { expect, type Page } from '@playwright/test';
import { callApiAs, createUser, failNextRequest } from './control.ts';
import { createFriends, openAs, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const clickText = (page: Page, text: string) => page.getByText(text, { exact: true }).last().click();
const goBack = (page: Page) => page.getByRole('button', { name: 'Назад' }).last().click();

test('the delete button of a space does not move when the visibility button appears late, and its prompt names the space', async ({
  browser,
}) => {
  const page = await openAs(browser, 'marina_v', { hasTouch: true });
  const requestAllowed = Promise.withResolvers<void>();
  await page.route('**/spaces/visibility', async (route) => {
    await requestAllowed.promise;
    await route.continue();
  });
  await page.goto('/profile/spaces');
  const deleteButton = page.getByRole('button', { name: 'Удалить пространство' });
  const { x, y, width, height } = (await deleteButton.boundingBox())!;
  requestAllowed.resolve();
  await expect(page.getByRole('button', { name: 'Видимость на устройствах' }).first()).toBeVisible();
  await page.touchscreen.tap(x + width / 2, y + height / 2);
  await expect(page.getByText('Удалить пространство «Студия «Север»»?')).toBeVisible();
});

test('an announcement by the owner of a space reaches its members, and stays in the field if sending it fails', async ({
  browser,
  baseURL,
}) => {
  const [anna, vera] = await Promise.all([createUser(baseURL), createUser(baseURL)]);
  const { id } = await callApiAs<{ id: string }>(baseURL, anna.username, 'POST', '/spaces', {});
  const link = await callApiAs<{ token: string }>(baseURL, anna.username, 'GET', `/spaces/${id}/invite-link`);
  await callApiAs(baseURL, vera.username, 'POST', `/space-invite-links/${link.token}/accept`);
  const [owner, member] = await Promise.all([
    openWindow(browser, WIDE),
    openWindow(browser, { hasTouch: true }),
  ]);
  await Promise.all([signIn(owner, anna.email, anna.password), signIn(member, vera.email, vera.password)]);
  const openAnnouncements = async (page: Page) => {
    await page.goto(`/space/details?spaceId=${id}`);
    await page.getByRole('button', { name: 'Ещё', exact: true }).click();
    await clickText(page, 'Перейти в уведомления');
  };
  await Promise.all([openAnnouncements(owner), openAnnouncements(member)]);

  const field = owner.getByRole('textbox', { name: 'Уведомление всем участникам' });
  await field.pressSequentially('Встреча в пять');
  await failNextRequest(baseURL, `/spaces/${id}/announce`);
  await owner.keyboard.press('Enter');
  await expect(owner.getByText('Не удалось отправить уведомление — попробуйте ещё раз')).toBeVisible();
  await expect(field).toHaveText('Встреча в пять');
  await owner.keyboard.press('Enter');
  await expect(field).toHaveText('');
  for (const page of [owner, member]) {
    await expect(page.getByRole('log').getByText('Встреча в пять')).toBeVisible();
  }
});

test('members see what the owner of a space changes, and the owner can leave once there is an administrator', async ({
  browser,
  baseURL,
}) => {
  const [anna, vera] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Вера Седова' }),
  ]);
  const [owner, member] = await Promise.all([
    openWindow(browser, WIDE),
    openWindow(browser, { hasTouch: true }),
  ]);
  await Promise.all([signIn(owner, anna.email, anna.password), signIn(member, vera.email, vera.password)]);
  await owner.getByRole('button', { name: 'Меню' }).click();
  await clickText(owner, 'Создать пространство');
  await owner.getByPlaceholder('Название пространства').press('Escape');
  await expect(owner.locator(':focus')).toHaveCSS('outline-style', 'none'); // a mouse needs no focus ring
  await owner.getByRole('button', { name: 'Меню' }).click();
  await clickText(owner, 'Создать пространство');
  await owner.getByPlaceholder('Название пространства').fill('Театр');
  await owner.getByRole('button', { name: 'Создать', exact: true }).click();
  await clickText(owner, 'Театр');
  const spaces = await callApiAs<{ id: string; myRole: string }[]>(baseURL, anna.username, 'GET', '/spaces');
  const { id } = spaces.find(({ myRole }) => myRole === 'OWNER')!;
  const link = await callApiAs<{ token: string }>(baseURL, anna.username, 'GET', `/spaces/${id}/invite-link`);
  await callApiAs(baseURL, vera.username, 'POST', `/space-invite-links/${link.token}/accept`);

  await owner.getByRole('button', { name: /Театр/ }).first().click();
  await clickText(owner, 'Выход');
  await clickText(owner, 'Выйти');
  await expect(owner.getByText(/сначала назначьте администратора/)).toBeVisible();

  // The input survives a lost connection.
  await owner.getByRole('button', { name: 'Изменить' }).click();
  const nameField = owner.getByRole('textbox', { name: 'Название пространства' });
  await expect(nameField).toHaveValue('Театр');
  await nameField.fill('Театр у реки');
  await owner.context().setOffline(true);
  await owner.getByRole('button', { name: 'Сохранить' }).click();
  await expect(owner.getByText('Не удалось сохранить изменения')).toBeVisible();
  await owner.context().setOffline(false);
  await owner.getByRole('button', { name: 'Сохранить' }).click();
  await expect(nameField).toHaveCount(0);

  await clickText(owner, 'Пользователи');
  await owner.getByRole('button', { name: /Вера Седова/ }).click();
  await clickText(owner, 'Назначить тег');
  await owner.getByRole('textbox', { name: 'Тег участника' }).fill('Режиссёр');
  await owner.keyboard.press('Enter');
  await expect(owner.getByRole('button', { name: 'Тег: Режиссёр' })).toBeVisible();

  await clickText(member, 'Театр у реки'); // the new name appears automatically
  await member.getByRole('button', { name: /Театр/ }).first().tap();
  await expect(member.getByText('Театр у реки').last()).toBeVisible();
  await expect(member.getByRole('button', { name: 'Изменить' })).toHaveCount(0);
  await owner.getByRole('button', { name: /Вера Седова/ }).click();
  await clickText(owner, 'Назначить администратором');
  await expect(owner.getByRole('progressbar')).toHaveCount(0);
  await clickText(member, 'Пользователи');
  await expect(member.getByText('+ Пригласить')).toBeVisible();
  await expect(member.getByText('Режиссёр')).toBeVisible();

  await goBack(owner);
  await clickText(owner, 'Выход');
  await clickText(owner, 'Выйти');
  await expect(owner.getByText('Театр у реки')).toHaveCount(0);
  await goBack(member);
  await expect(member.getByText('1 участник, 1 в сети')).toBeVisible();

  // A space that was opened before also opens offline.
  await goBack(member);
  await member.context().setOffline(true);
  await member.getByRole('button', { name: /Театр/ }).first().tap();
  await clickText(member, 'Пользователи');
  await expect(member.getByText('Участники (1)')).toBeVisible();
});

test('the photo of a new space is displayed to its owner and to members', async ({ browser, baseURL }) => {
  const { marina, igor } = await createFriends(baseURL);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, marina.email, marina.password);
  await page.goto('/profile/spaces');
  await page.getByRole('button', { name: 'Создать пространство' }).tap();
  await page.getByPlaceholder('Название пространства').fill('Дача');
  const photoButton = page.getByRole('button', { name: 'Выбрать фото', exact: true });
  const fileChooser = page.waitForEvent('filechooser');
  await photoButton.tap();
  await (await fileChooser).setFiles('server/demo/files/zakat.jpg');
  await page.getByRole('button', { name: 'Обрезать', exact: true }).tap();
  await expect(photoButton.locator('img')).toBeVisible();
  await page.getByRole('button', { name: 'Создать', exact: true }).tap();
  await expect(page.getByText('Дача').first()).toBeVisible();

  const callApi = <Result>(method: string, path: string, body?: object) =>
    callApiAs<Result>(baseURL, marina.username, method, path, body);
  const spaces = await callApi<{ id: string }[]>('GET', '/spaces');
  await callApi('POST', `/spaces/${spaces.at(-1)!.id}/members`, { userId: igor.userId });
  const [request] = await callApi<{ id: string }[]>('GET', '/space-join-requests/mine');
  await callApiAs(baseURL, igor.username, 'POST', `/space-join-requests/${request!.id}/accept`);
  const memberPage = await openWindow(browser);
  await signIn(memberPage, igor.email, igor.password);
  await memberPage.goto('/profile/spaces');
  await expect(memberPage.getByRole('button', { name: /Дача/ }).locator('img')).toBeVisible();
});

test('the tab of the open space is in view after a reload', async ({ browser }) => {
  const marina = await openAs(browser, 'marina_v');
  const lastTab = marina.getByRole('tab', { name: 'Книжный клуб' });
  await lastTab.click();
  await marina.waitForTimeout(500); // saving the choice takes a moment
  await marina.reload();
  await expect(lastTab).toBeInViewport({ ratio: 1 });
});
