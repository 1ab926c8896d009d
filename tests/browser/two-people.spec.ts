import { expect, test } from '@playwright/test';
import { composer, openAs, send, WIDE } from './people.ts';

test('two people see each other typing, writing and reading', async ({ browser }) => {
  const [marina, igor] = await Promise.all([
    openAs(browser, 'marina_v'),
    openAs(browser, 'igor_sokolov', WIDE),
  ]);
  await marina.getByRole('button', { name: /Игорь Соколов/ }).click();
  await igor.getByRole('button', { name: /Марина Ветрова/ }).click();

  await composer(marina).pressSequentially('Ты на связи?');
  await expect(igor.getByText('печатает').first()).toBeVisible();
  await marina.keyboard.press('Enter');
  await expect(igor.getByRole('log').getByText('Ты на связи?')).toBeVisible();

  await send(igor, 'Всегда!');
  await expect(marina.getByRole('log').getByText('Всегда!')).toBeVisible();
  await expect(igor.getByRole('log').getByLabel('Прочитано').last()).toBeVisible();
});

test('what was written without a network arrives later, and a reload keeps it', async ({ browser }) => {
  const [sonya, marina] = await Promise.all([
    openAs(browser, 'sonya_klim'),
    openAs(browser, 'marina_v', WIDE),
  ]);
  await sonya.getByRole('button', { name: /Марина Ветрова/ }).click();
  await marina.getByRole('button', { name: /Соня Климова/ }).click();
  await send(sonya, 'До отключения');
  await expect(marina.getByRole('log').getByText('До отключения')).toBeVisible();

  await sonya.context().setOffline(true);
  await send(sonya, 'Пишу из тоннеля');
  await expect(sonya.getByRole('log').getByText('Пишу из тоннеля')).toBeVisible();
  await sonya.context().setOffline(false);
  await expect(marina.getByRole('log').getByText('Пишу из тоннеля')).toBeVisible({ timeout: 30_000 });

  await marina.reload();
  await marina.getByRole('button', { name: /Соня Климова/ }).click();
  await expect(marina.getByRole('log').getByText('Пишу из тоннеля')).toHaveCount(1);
});

test('people find each other by name and begin to talk', async ({ browser }) => {
  const [timur, lena] = await Promise.all([openAs(browser, 'timur_a'), openAs(browser, 'lena_orlova', WIDE)]);
  await timur.getByPlaceholder('Поиск чатов').fill('Лена Орлова');
  await timur.getByRole('button', { name: /lena_orlova/ }).click();
  await send(timur, 'Привет, это Тимур');
  await lena.getByRole('button', { name: /Привет, это Тимур/ }).click();
  await expect(lena.getByRole('log').getByText('Привет, это Тимур')).toBeVisible();
});
