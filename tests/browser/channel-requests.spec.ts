import { expect } from '@playwright/test';
import { callApiAs, createUser } from './control.ts';
import { signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

test("a signed-out user can open a channel's invite link, sign in, request to join and be accepted", async ({
  browser,
  baseURL,
}) => {
  const [anna, vera, oleg] = await Promise.all([
    createUser(baseURL, { displayName: 'Анна Белова' }),
    createUser(baseURL, { displayName: 'Вера Седова' }),
    createUser(baseURL, { displayName: 'Олег Чужой' }),
  ]);
  const [owner, guest] = await Promise.all([
    openWindow(browser, WIDE),
    openWindow(browser, { hasTouch: true }),
  ]);
  await signIn(owner, anna.email, anna.password);
  await owner.goto('/channel/new');
  await owner.getByPlaceholder('Название канала').fill('Новости дома');
  await owner.getByPlaceholder('Ник канала').fill(`house_${anna.userId.slice(0, 8)}`);
  await owner.getByPlaceholder('Описание').fill('Кто когда моет лестницу');
  await owner.getByRole('button', { name: 'Назад' }).last().click(); // by mistake
  await owner.getByRole('button', { name: 'Отмена' }).click();
  await owner.getByRole('button', { name: 'Создать канал' }).click();
  const link = await owner.getByText(/group-invite\?token=/).textContent();
  await owner.context().grantPermissions(['clipboard-write']);
  await owner.getByRole('button', { name: 'Поделиться' }).click();
  // Copied, because this browser has no share sheet.
  await expect(owner.getByText('Ссылка скопирована')).toBeVisible();
  const joinRequests = owner.getByRole('switch', { name: 'Заявки на вступление' });
  await joinRequests.click();
  await expect(joinRequests).toBeChecked();
  await expect(joinRequests).toBeEnabled();
  const chatId = new URL(owner.url()).searchParams.get('chatId');
  await owner.goto(`/channel/join-requests?chatId=${chatId}`);
  await expect(owner.getByText('Новых заявок нет')).toBeVisible();

  const token = new URL(link!).searchParams.get('token');
  await callApiAs(baseURL, oleg.username, 'POST', `/group-invite-links/${token}/accept`);
  await expect(owner.getByText(/Олег Чужой/)).toBeVisible();
  await owner.getByRole('button', { name: 'Отклонить', exact: true }).click();
  await expect(owner.getByText('Новых заявок нет')).toBeVisible();
  type Chats = { conversations: { id: string }[] };
  const { conversations } = await callApiAs<Chats>(baseURL, oleg.username, 'GET', '/conversations');
  expect(conversations.map(({ id }) => id)).not.toContain(chatId);

  await guest.goto(link!);
  await guest.getByRole('button', { name: 'Войти', exact: true }).tap();
  await guest.getByPlaceholder('Email или телефон').fill(vera.email);
  await guest.getByPlaceholder('Пароль').fill(vera.password);
  await guest.getByRole('button', { name: 'Войти', exact: true }).last().tap();
  await guest.getByRole('button', { name: 'Подать заявку' }).tap({ timeout: 30_000 });
  await expect(guest.getByText(/Заявка отправлена/)).toBeVisible();

  await expect(owner.getByText(/Вера Седова/)).toBeVisible();
  await owner.getByRole('button', { name: 'Принять', exact: true }).click();
  await expect(owner.getByText('Новых заявок нет')).toBeVisible();
  await guest.getByRole('button', { name: 'Готово' }).tap();
  await expect(guest.getByRole('button', { name: /Новости дома/ })).toBeVisible();
});
