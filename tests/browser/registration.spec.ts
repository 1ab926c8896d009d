import { expect } from '@playwright/test';
import { callFrom, mailedCode } from './control.ts';
import { test } from './test.ts';

test('somebody new registers with a mailed code and a call', async ({ page, baseURL }) => {
  const unique = Date.now();
  const email = `vera${unique}@example.com`;
  const phone = `7901${String(unique).slice(-7)}`;

  await page.goto('/');
  await page.getByRole('link', { name: 'Зарегистрироваться' }).click();
  await page.getByPlaceholder('Ваш email').fill(email);
  await page.getByRole('button', { name: 'Отправить код' }).click();
  const codeField = page.getByLabel('Код из письма');
  await expect(codeField).toBeFocused();
  const code = await mailedCode(baseURL, email);
  await page.keyboard.type(code === '000000' ? '111111' : '000000');
  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(page.getByText('Неверный код — проверьте цифры из письма')).toBeVisible();
  await expect(codeField).toBeFocused();
  await page.keyboard.type(code);
  await page.getByRole('button', { name: 'Подтвердить' }).click();

  await page.getByPlaceholder('Телефон', { exact: true }).pressSequentially(phone);
  await page.getByPlaceholder('Никнейм (уникальный)').fill(`vera_${unique}`);
  await page.getByPlaceholder('Имя', { exact: true }).fill('Вера');
  await page.getByPlaceholder('Дата рождения').pressSequentially('01042000');
  await page.getByPlaceholder('Пароль', { exact: true }).last().fill('vera-secret');
  await page.getByPlaceholder('Повторите пароль').fill('vera-secret');
  const register = page.getByRole('button', { name: 'Зарегистрироваться' });
  await register.click();
  await expect(page.getByText('Подтвердите номер телефона')).toBeInViewport();

  await page.getByRole('button', { name: 'Подтвердить' }).click();
  await expect(page.getByText('Ждём ваш звонок…')).toBeVisible();
  await callFrom(baseURL, phone);
  await expect(page.getByText('Номер подтверждён')).toBeVisible();
  await register.click();

  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
  await page.reload();
  await expect(page.getByPlaceholder('Поиск чатов')).toBeVisible();
});
