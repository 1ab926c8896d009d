import { writeFile } from 'node:fs/promises';
import { chromium, expect, type Page } from '@playwright/test';
import { callApiAs, createUser, getMailedCode } from './control.ts';
import { BROWSER_ARGS } from './environment.ts';
import { chatRow, createFriends, dropResponse, openFriends, send, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

/**
 * Resets the password from the sign-in screen, and returns there. With `reloadsPage`, the page is reloaded
 * between the steps, as if a phone had discarded it.
 */
async function resetPassword(page: Page, email: string, password: string, { reloadsPage = false } = {}) {
  await page.getByRole('link', { name: 'Забыли пароль?' }).click();
  await page.getByPlaceholder('Ваш email').fill(email);
  await page.getByRole('button', { name: 'Отправить код' }).click();
  await expect(page.getByLabel('Код из письма')).toBeFocused();
  if (reloadsPage) await page.reload();
  await expect(page.getByLabel('Код из письма')).toBeFocused();
  const code = await getMailedCode(test.info().project.use.baseURL, email);
  const responseReceived = page.waitForResponse(/\/auth\/email\/verify/);
  await page.keyboard.type(code);
  const response = await responseReceived;
  expect(await response.json(), `${response.request().postData()} for the code ${code}`).toEqual({ email });
  await expect(page.getByPlaceholder('Новый пароль')).toBeVisible();
  if (reloadsPage) await page.reload();
  await page.getByPlaceholder('Новый пароль').fill(password);
  await page.getByPlaceholder('Повторите пароль').fill(password);
  await dropResponse(page, '**/auth/password/reset');
  await page.getByPlaceholder('Повторите пароль').press('Enter');
  await expect(page.getByRole('link', { name: 'Забыли пароль?' })).toBeVisible();
}

test('a forgotten password can be reset after signing out', async ({ page, baseURL }) => {
  const anna = await createUser(baseURL, { displayName: 'Анна Белова' });
  await signIn(page, anna.email, anna.password);
  await page.getByRole('tab', { name: 'Профиль' }).click();
  await page.getByRole('button', { name: 'Выйти' }).click();
  await page.getByRole('button', { name: 'Выход' }).click();
  await expect(page.getByText('С возвращением, Анна!')).toBeVisible();

  await resetPassword(page, anna.email, 'another-secret', { reloadsPage: true });

  await page.setViewportSize({ width: 683, height: 314 }); // like a laptop with large text
  await page.getByPlaceholder('Email или телефон').fill(anna.email);
  await page.getByPlaceholder('Пароль').fill(anna.password);
  await page.getByRole('button', { name: 'Войти', exact: true }).click();
  await expect(page.getByText('Неверный логин или пароль')).toBeInViewport();
  await page.getByPlaceholder('Пароль').fill('another-secret');
  await page.keyboard.press('Enter');
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
  await page.goto('/login');
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
});

test('changing the email address and the password survives reloads and lost responses', async ({
  browser,
  baseURL,
}) => {
  const anna = await createUser(baseURL);
  const page = await openWindow(browser, { hasTouch: true });
  await signIn(page, anna.email, anna.password);
  await page.goto('/profile/account');
  const email = `new-${anna.email}`;
  await page.getByPlaceholder('Email').fill(email);
  await page.getByRole('button', { name: 'Изменить', exact: true }).tap();
  const codeField = page.getByPlaceholder('Код из письма');
  await expect(codeField).toBeVisible();
  await page.reload();
  await codeField.fill(await getMailedCode(baseURL, email));
  await expect(page.getByText('Email изменён')).toBeVisible();

  await page.goto('/profile/security');
  await page.getByPlaceholder('Текущий пароль').fill(anna.password);
  await page.getByPlaceholder('Новый пароль', { exact: true }).fill('another-secret');
  await page.getByPlaceholder(/^Повторите/).fill('another-secret');
  await dropResponse(page, '**/auth/change-password?*', 2);
  await page.getByPlaceholder(/^Повторите/).press('Enter');
  await expect(page.getByText(/^Проблема с сетью/)).toBeVisible();
  await page.getByRole('button', { name: 'Изменить пароль' }).tap();
  await expect(page.getByText('Пароль изменён')).toBeVisible();
  await signIn(await openWindow(browser), email, 'another-secret');
});

test('a user who has lost their phone and password can read their messages again after ending its session, also on later devices', async ({
  browser,
  baseURL,
}) => {
  const { igor, marina, friends } = await openFriends(browser);
  const { email, username } = friends.marina;
  await send(igor, 'Код от дачи 52');
  await expect(marina.getByText('Код от дачи 52').last()).toBeVisible();
  await marina.close(); // the lost phone

  const laptop = await openWindow(browser, WIDE);
  await laptop.goto('/login');
  await resetPassword(laptop, email, 'another-secret');
  await signIn(laptop, email, 'another-secret');
  await expect(laptop.getByText('Нет ключей шифрования')).toBeVisible({ timeout: 15_000 });
  await laptop.getByRole('button', { name: 'Устройства', exact: true }).click();
  await laptop.getByRole('button', { name: /^Завершить сеанс/ }).click();
  await expect(laptop.getByText('Других активных сеансов нет.')).toBeVisible();
  await expect(laptop.getByRole('tab', { name: 'Профиль', includeHidden: true })).toHaveCount(1);
  await laptop.goto('/profile/security');
  await expect(laptop.getByText('Включена')).toBeVisible();
  await laptop.goto('/chats');
  await chatRow(laptop, 'Игорь Соколов').click();
  await expect(laptop.getByText('Код от дачи 52').last()).toBeVisible();
  const { current } = await callApiAs<{ current: { archive: { keyId: string } } }>(
    baseURL,
    username,
    'GET',
    '/account-keys/archive',
  );
  const fetchKeyBackups = () =>
    callApiAs<{ items: { accountKeyId: string }[] }>(baseURL, username, 'GET', '/account-keys/chat-keys');
  await expect
    .poll(async () => (await fetchKeyBackups()).items)
    .toContainEqual(expect.objectContaining({ accountKeyId: current.archive.keyId }));
  await Promise.all([igor.close(), laptop.close()]);

  const newPhone = await openWindow(browser, { hasTouch: true });
  await signIn(newPhone, email, 'another-secret');
  await chatRow(newPhone, 'Игорь Соколов').tap();
  await expect(newPhone.getByText('Код от дачи 52').last()).toBeVisible();
});

test('a key whose backup failed before the page was reloaded is backed up afterwards', async ({
  browser,
  baseURL,
}) => {
  const { igor, friends } = await openFriends(browser);
  await igor.route('**/account-keys/chat-keys*', (route) => route.abort());
  const backupAttempted = igor.waitForRequest(/account-keys\/chat-keys/);
  await send(igor, 'Код от дачи 52');
  await backupAttempted;
  await igor.unrouteAll();
  await igor.reload();
  const fetchKeyBackups = () =>
    callApiAs<{ items: object[] }>(baseURL, friends.igor.username, 'GET', '/account-keys/chat-keys');
  await expect.poll(async () => (await fetchKeyBackups()).items).toHaveLength(1);
});

test('a QR code signs in a second device, until the first one ends its session', async ({
  page,
  baseURL,
}, testInfo) => {
  const anna = await createUser(baseURL);
  await page.goto('/login');
  await page.getByRole('button', { name: 'Войти по QR-коду' }).click();
  await expect(page.getByLabel('QR-код')).toBeVisible();

  // The camera of the phone sees this screen.
  const cameraFile = testInfo.outputPath('camera.mjpeg');
  await writeFile(cameraFile, await page.screenshot({ type: 'jpeg', quality: 95 }));
  const phoneBrowser = await chromium.launch({
    ...testInfo.project.use.launchOptions,
    args: [...BROWSER_ARGS, `--use-file-for-fake-video-capture=${cameraFile}`],
  });
  const phone = await phoneBrowser.newPage({ baseURL, permissions: ['camera'] });
  await signIn(phone, anna.email, anna.password);
  await phone.goto('/profile/devices');
  await dropResponse(phone, '**/auth/qr/confirm?*');
  await phone.getByRole('button', { name: 'Подключить устройство' }).click();
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();

  await dropResponse(phone, '**/devices/*');
  await phone.getByRole('button', { name: /^Завершить сеанс/ }).click();
  await expect(phone.getByText('Других активных сеансов нет.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Войти', exact: true })).toBeVisible();
  await phoneBrowser.close();
});

test('signing out also signs out other tabs, without asking about their unfinished work', async ({
  context,
  page,
  baseURL,
}) => {
  const { igor } = await createFriends(baseURL);
  await signIn(page, igor.email, igor.password);
  await chatRow(page, 'Марина Ветрова').click();
  await page.getByRole('button', { name: 'Прикрепить' }).click();
  await page.getByRole('tab', { name: 'Опрос' }).click();
  await page.getByPlaceholder('Текст вопроса').fill('Куда едем?');
  page.on('dialog', (dialog) => dialog.dismiss()); // a prompt would keep the page open

  const otherTab = await context.newPage();
  await otherTab.goto('/profile');
  await otherTab.getByRole('button', { name: 'Выйти' }).click();
  await otherTab.getByRole('button', { name: 'Выход', exact: true }).click();
  await expect(page.getByPlaceholder('Текст вопроса')).toHaveCount(0);
  await expect(page.getByText('С возвращением, Игорь!')).toBeVisible();
});

test('the page runs no injected scripts, whichever server delivers it', async ({ page }) => {
  await page.route('**/login', async (route) => {
    const response = await route.fetch();
    // Without our server's headers.
    await route.fulfill({ contentType: 'text/html', body: await response.text() });
  });
  await page.goto('/login');
  await expect(page.getByPlaceholder('Пароль')).toBeVisible();
  const hasRun = await page.evaluate(() => {
    document.body.append(Object.assign(document.createElement('script'), { text: 'window.hasRun = true' }));
    return 'hasRun' in window;
  });
  expect(hasRun).toBe(false);
});
