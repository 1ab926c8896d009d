import { expect, type Page } from '@playwright/test';
import { createUser, sendMessagesAs } from './control.ts';
import { signIn } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

test('dialling a number rings its owner or reports busy; calls stay in the log until the server has deleted them', async ({
  browser,
  baseURL,
}) => {
  const phone = `+7999${String(Date.now()).slice(-7)}`;
  const [anna, boris] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Борис Громов', phone }),
  ]);
  await sendMessagesAs(baseURL, boris.username, anna.username, ['Привет!']);
  const [page, borisPage] = await Promise.all([openWindow(browser), openWindow(browser)]);
  await Promise.all([
    signIn(page, anna.email, anna.password),
    signIn(borisPage, boris.email, boris.password),
  ]);
  await page.getByRole('button', { name: /Борис Громов/ }).click();
  await expect(page.getByText('В сети')).toBeVisible(); // from now on, calls ring in Boris's window

  await page.goto(`/calls/new?number=${encodeURIComponent(phone)}`);
  await button(page, 'Позвонить').click();
  await button(borisPage, 'Отклонить').click();
  await expect(page.getByText('Вызов отклонён')).toBeVisible();

  await page.goto('/calls');
  const call = page.getByRole('button', { name: /^Борис Громов/ });
  await expect(call).toBeVisible();
  await button(page, 'Новый звонок').click();
  await button(page, 'Набрать номер').click();
  await button(page, '9').click();
  await page.keyboard.type('990005000');
  // Replaces the 5.
  for (const key of [...Array(4).fill('ArrowLeft'), 'Backspace', '1']) await page.keyboard.press(key);
  await expect(page.getByPlaceholder('Номер телефона')).toHaveValue('+7 (999) 000-10-00');
  await page.keyboard.press('Enter');
  await expect(page.getByText('Абонент занят')).toBeVisible();
  await expect(call).toHaveCount(1);

  const deleteCall = async () => {
    await call.click({ button: 'right' });
    await page.getByText('Удалить из журнала').click();
  };
  await page.route('**/calls/*', (route) => route.abort());
  await deleteCall();
  await expect(page.getByText('Не удалось удалить запись')).toBeVisible();
  await expect(call).toBeVisible();
  await page.unrouteAll();
  await deleteCall();
  await expect(page.getByText(/^Здесь появятся ваши звонки/)).toBeVisible();
  await page.reload();
  await expect(page.getByText(/^Здесь появятся ваши звонки/)).toBeVisible();
});
