import { writeFile } from 'node:fs/promises';
import { chromium, expect } from '@playwright/test';
import { mailedCode, newPerson } from './control.ts';
import { signIn } from './people.ts';
import { test } from './test.ts';

test('after signing out a forgotten password is replaced', async ({ page, baseURL }) => {
  const anna = await newPerson(baseURL, { displayName: 'Анна Белова' });
  await signIn(page, anna.email, anna.password);
  await page.getByRole('tab', { name: 'Профиль' }).click();
  await page.getByRole('button', { name: 'Выйти' }).click();
  await page.getByRole('button', { name: 'Выход' }).click();
  await expect(page.getByText('С возвращением, Анна!')).toBeVisible();

  await page.getByRole('link', { name: 'Забыли пароль?' }).click();
  await page.getByPlaceholder('Ваш email').fill(anna.email);
  await page.getByRole('button', { name: 'Отправить код' }).click();
  await expect(page.getByLabel('Код из письма')).toBeFocused();
  await page.keyboard.type(await mailedCode(baseURL, anna.email));
  await page.getByPlaceholder('Новый пароль').fill('another-secret');
  await page.getByPlaceholder('Повторите пароль').fill('another-secret');
  await page.getByRole('button', { name: 'Сохранить пароль' }).click();

  await page.getByPlaceholder('Email или телефон').fill(anna.email);
  await page.getByPlaceholder('Пароль').fill(anna.password);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Неверный логин или пароль')).toBeVisible();
  await page.getByPlaceholder('Пароль').fill('another-secret');
  await page.keyboard.press('Enter');
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
  await page.goto('/login');
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
});

test('a code on the screen signs a second device in, until the first one ends that', async ({
  page,
  baseURL,
}, testInfo) => {
  const anna = await newPerson(baseURL);
  await page.goto('/login');
  await page.getByRole('button', { name: 'Войти по QR-коду' }).click();
  await expect(page.getByLabel('QR-код')).toBeVisible();

  // The other device's camera sees this screen.
  const film = testInfo.outputPath('camera.mjpeg');
  await writeFile(film, await page.screenshot({ type: 'jpeg', quality: 95 }));
  const other = await chromium.launch({
    ...testInfo.project.use.launchOptions,
    args: [
      '--no-sandbox',
      '--use-fake-ui-for-media-stream',
      '--use-fake-device-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
    ],
  });
  const phone = await other.newPage({ baseURL, permissions: ['camera'] });
  await signIn(phone, anna.email, anna.password);
  await phone.goto('/profile/devices');
  await phone.getByRole('button', { name: 'Подключить устройство' }).click();
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();

  await phone.getByRole('button', { name: /^Завершить сеанс/ }).click();
  await expect(page.getByRole('button', { name: 'Войти', exact: true })).toBeVisible();
  await other.close();
});
