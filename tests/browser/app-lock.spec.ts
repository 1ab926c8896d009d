import { expect, type Page } from '@playwright/test';
import { newPerson } from './control.ts';
import { signIn } from './people.ts';
import { test } from './test.ts';

async function typePin(page: Page, pin: string) {
  for (const digit of pin) await page.getByRole('button', { name: digit, exact: true }).click();
}

/** Who was given the decoy PIN can neither take the account over nor turn the PIN off, even with the password. */
async function expectAccountClosed(page: Page, password: string) {
  await page.getByRole('tab', { name: 'Профиль' }).click();
  await page.getByText('Аккаунт', { exact: true }).click();
  await page.getByPlaceholder('Email').fill('stranger@example.org');
  await page.getByRole('button', { name: 'Изменить', exact: true }).click();
  await expect(page.getByText(/проверьте (соединение|подключение)/i)).toBeVisible();
  await page.goBack();
  await page.getByText('Безопасность', { exact: true }).click();
  await page.getByRole('switch', { name: 'PIN-код' }).click();
  await page.getByLabel('Пароль', { exact: true }).fill(password);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Не удалось проверить — проверьте соединение')).toBeVisible();
}

test('each PIN opens its own chats, and the password opens the door for a forgotten one', async ({
  page,
  baseURL,
}) => {
  const anna = await newPerson(baseURL, { displayName: 'Анна Белова' });
  await signIn(page, anna.email, anna.password);
  const realChat = page.getByRole('button', { name: /Уведомления/ });
  await expect(realChat).toBeVisible();

  await page.goto('/profile/security');
  const otherTab = await page.context().newPage();
  await otherTab.goto('/profile/security');
  await expect(otherTab.getByText('Запрашивать код при открытии')).toBeVisible();
  await page.getByRole('switch', { name: 'PIN-код' }).click();
  await page.getByLabel('Пароль', { exact: true }).fill(anna.password);
  await page.keyboard.press('Enter');
  await expect(page.getByText('Придумайте PIN-код')).toBeVisible();
  await typePin(page, '1234');
  await expect(page.getByText('Повторите PIN-код')).toBeVisible();
  await typePin(page, '1234');
  await expect(page.getByText('Фейковый PIN-код')).toBeVisible();
  await typePin(page, '9876');
  await typePin(page, '9876');
  for (const tab of [page, otherTab]) await expect(tab.getByText('Включён')).toBeVisible();
  await otherTab.close();

  await page.goto('/chats');
  await expect(page.getByText('Здравствуйте, Анна Белова!')).toBeVisible();
  await typePin(page, '9876');
  await expect(page.getByRole('button', { name: /Игорь|Ольга|Марина/ }).first()).toBeVisible();
  await expect(realChat).toHaveCount(0);
  await expectAccountClosed(page, anna.password);

  await page.goto('/chats');
  await typePin(page, '1234');
  await expect(realChat).toBeVisible();

  await page.reload();
  await page.getByRole('button', { name: 'Выйти из аккаунта' }).click();
  await expect(page.getByText('С возвращением, Анна!')).toBeVisible();
  await signIn(page, anna.email, anna.password);
  await expect(realChat).toBeVisible();
});
