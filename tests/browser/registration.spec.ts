import { expect } from '@playwright/test';
import { callApiAs, createUser, getMailedCode, moveClock, simulateCallFrom } from './control.ts';
import { dropResponse } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test('a new user registers with a mailed code and a phone call', async ({ page, baseURL }) => {
  const uniqueNumber = Date.now();
  const email = `vera${uniqueNumber}@example.com`;
  const phone = `7901${String(uniqueNumber).slice(-7)}`;

  await page.goto('/');
  await page.getByRole('link', { name: 'Зарегистрироваться' }).click();
  await page.getByPlaceholder('Ваш email').fill(email);
  await page.getByRole('button', { name: 'Отправить код' }).click();
  const codeField = page.getByLabel('Код из письма');
  await expect(codeField).toBeFocused();
  const code = await getMailedCode(baseURL, email);
  const wrongCode = code === '000000' ? '111111' : '000000';
  await page.keyboard.type(wrongCode);
  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(page.getByText('Неверный код — проверьте цифры из письма')).toBeVisible();
  await expect(codeField).toBeFocused();
  await page.keyboard.type(code);
  await page.getByRole('button', { name: 'Подтвердить' }).click();

  await page.getByPlaceholder('Телефон', { exact: true }).pressSequentially(phone);
  await page.getByPlaceholder('Никнейм (уникальный)').fill(`vera_${uniqueNumber}`);
  await page.getByPlaceholder('Имя', { exact: true }).fill('Вера');
  await page.getByPlaceholder('Дата рождения').pressSequentially('01042000');
  await page.getByPlaceholder('Пароль', { exact: true }).last().fill('vera-secret');
  await page.getByPlaceholder('Повторите пароль').fill('vera-secret');
  const registerButton = page.getByRole('button', { name: 'Зарегистрироваться' });
  await registerButton.click();
  await expect(page.getByText('Подтвердите номер телефона')).toBeInViewport();

  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(page.getByText('Ждём ваш звонок…')).toBeVisible();
  await simulateCallFrom(baseURL, phone);
  await expect(page.getByText('Номер подтверждён')).toBeVisible();
  await registerButton.click();

  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
  await page.reload();
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
});

test('registration survives reloads and a lost response, and returns to the invitation it started from', async ({
  browser,
  baseURL,
}) => {
  const page = await openWindow(browser, { viewport: { width: 390, height: 844 }, hasTouch: true });
  const host = await createUser(baseURL);
  const space = await callApiAs<{ id: string }>(baseURL, host.username, 'POST', '/spaces');
  const linkPath = `/spaces/${space.id}/invite-link`;
  const { token } = await callApiAs<{ token: string }>(baseURL, host.username, 'GET', linkPath);
  const uniqueNumber = Date.now();
  const email = `oleg${uniqueNumber}@example.com`;
  const phone = `7902${String(uniqueNumber).slice(-7)}`;
  const confirmEmail = async () => {
    await page.getByRole('button', { name: 'Отправить код' }).tap();
    await expect(page.getByLabel('Код из письма')).toBeFocused();
    await page.reload(); // the phone discards the page while the user reads their mail
    await expect(page.getByLabel('Код из письма')).toBeFocused();
    await page.keyboard.type(await getMailedCode(baseURL, email));
    await page.keyboard.press('Enter');
    await expect(page.getByText('Завершение регистрации')).toBeVisible();
  };

  await page.goto(`/space-invite?token=${token}`);
  await page.getByRole('button', { name: 'Войти' }).tap();
  await page.getByRole('link', { name: 'Зарегистрироваться' }).tap();
  await page.getByPlaceholder('Ваш email').fill(email);
  await confirmEmail();
  const nameField = page.getByPlaceholder('Имя', { exact: true });
  await nameField.fill('Олег');
  await page.getByPlaceholder('Телефон', { exact: true }).pressSequentially(phone);
  await page.getByPlaceholder('Никнейм (уникальный)').fill(`oleg_${uniqueNumber}`);
  await page.getByPlaceholder('Дата рождения').pressSequentially('01042000');
  await page.getByPlaceholder('Пароль', { exact: true }).last().fill('oleg-secret');
  await page.getByRole('button', { name: 'Подтвердить' }).tap();
  await expect(page.getByText('Ждём ваш звонок…')).toBeVisible();

  // The phone discards the page once more, during the call.
  await simulateCallFrom(baseURL, phone);
  expect(JSON.stringify(await page.evaluate(() => ({ ...sessionStorage })))).not.toContain('oleg-secret');
  await page.reload();
  await expect(page.getByText('Номер подтверждён')).toBeVisible();
  await expect(nameField).toHaveValue('Олег');
  await page.getByPlaceholder('Пароль', { exact: true }).last().fill('oleg-secret');
  await page.getByPlaceholder('Повторите пароль').fill('oleg-secret');

  const registerButton = page.getByRole('button', { name: 'Зарегистрироваться' });
  await page.route(
    '**/auth/activate-invite',
    (route) => route.fulfill({ status: 400, json: { message: 'email_not_verified' } }),
    { times: 1 },
  );
  await registerButton.tap();
  await expect(page.getByText('Подтверждение email устарело — запросите новый код')).toBeVisible();
  await expect(page.getByPlaceholder('Ваш email')).toHaveValue(email);
  await moveClock(baseURL, 61_000); // the server sends at most one code a minute
  await confirmEmail();
  await expect(nameField).toHaveValue('Олег');
  await page.getByPlaceholder('Пароль', { exact: true }).last().fill('oleg-secret');
  await page.getByPlaceholder('Повторите пароль').fill('oleg-secret');
  await dropResponse(page, '**/auth/activate-invite', 2);
  await registerButton.tap();
  await expect(page.getByText(/^Проблема с сетью/)).toBeVisible();
  await dropResponse(page, '**/auth/login', 2);
  await registerButton.tap();
  await expect(registerButton).toBeEnabled(); // the number is still confirmed
  await registerButton.tap();
  await expect(page.getByRole('button', { name: 'Вступить' })).toBeVisible();
  expect(JSON.stringify(await page.evaluate(() => ({ ...sessionStorage })))).not.toContain(email);
});
