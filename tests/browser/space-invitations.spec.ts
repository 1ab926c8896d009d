import { expect } from '@playwright/test';
import { callApiAs, createUser } from './control.ts';
import { chatRow, openAs, signIn, WIDE } from './people.ts';
import { test } from './test.ts';
import { openWindow } from './windows.ts';

interface Space {
  id: string;
  isLegacy: boolean;
}

/** Leaves out the global space, which every user has. */
const fetchSpaces = async (baseURL: string | undefined, person: string) =>
  (await callApiAs<Space[]>(baseURL, person, 'GET', '/spaces')).filter(({ isLegacy }) => !isLegacy);

test('accepting an invitation on its card adds the space and its default group', async ({
  browser,
  baseURL,
}) => {
  const guest = await createUser(baseURL, { displayName: 'Борис Котов' });
  const [marina, boris] = await Promise.all([
    openAs(browser, 'marina_v', WIDE),
    openWindow(browser, { hasTouch: true }),
  ]);
  await signIn(boris, guest.email, guest.password);
  await boris.getByRole('button', { name: /^Уведомления/ }).tap();

  const [studio] = await fetchSpaces(baseURL, 'marina_v');
  await marina.goto(`/space/add-member?spaceId=${studio!.id}`);
  await marina.getByPlaceholder('Имя, username или телефон').fill(guest.username);
  await marina.getByRole('button', { name: /Борис Котов/ }).click();
  await expect(marina.getByText('Приглашение отправлено')).toBeVisible();

  await boris.getByRole('button', { name: 'Подтвердить' }).tap();
  await expect(boris.getByText('Вы приняли приглашение')).toBeVisible();
  await boris.getByRole('button', { name: 'Назад' }).tap();
  await boris.getByRole('tab', { name: 'Студия «Север»' }).tap();
  await expect(chatRow(boris, 'Планы съёмок')).toBeVisible();
});

test('a double click creates only one space, whose link leads a user who blocks invitations through sign-in', async ({
  browser,
  baseURL,
}) => {
  const [owner, hermit] = await Promise.all([
    createUser(baseURL, { displayName: 'Игорь Соколов' }),
    createUser(baseURL, { displayName: 'Пётр Зимин' }),
  ]);
  await callApiAs(baseURL, hermit.username, 'PATCH', '/users/me/privacy', { spaceInvites: 'NOBODY' });
  const igor = await openWindow(browser, WIDE);
  await signIn(igor, owner.email, owner.password);

  await igor.getByRole('button', { name: 'Меню' }).click();
  await igor.getByRole('menuitem', { name: 'Создать пространство' }).click();
  const nameField = igor.getByRole('textbox', { name: 'Название пространства' });
  const createButton = igor.getByRole('button', { name: 'Создать', exact: true });
  await nameField.fill('Велоклуб');
  await igor.context().setOffline(true);
  await createButton.click();
  await expect(igor.getByText('Не удалось сохранить — проверьте соединение')).toBeVisible();
  await igor.context().setOffline(false);
  await expect(nameField).toHaveValue('Велоклуб');
  await createButton.dblclick();
  await expect(nameField).toBeHidden();
  const spaces = await fetchSpaces(baseURL, owner.username);
  expect(spaces).toHaveLength(1);

  const spaceId = spaces[0]!.id;
  await igor.goto(`/space/add-member?spaceId=${spaceId}`);
  await igor.getByPlaceholder('Имя, username или телефон').fill(hermit.username);
  await igor.getByRole('button', { name: /Пётр Зимин/ }).click();
  await igor.getByRole('button', { name: 'Отправить', exact: true }).click();
  await expect(igor.getByText(/запретил\(а\) добавлять себя/)).toBeHidden();

  const linkPath = `/spaces/${spaceId}/invite-link`;
  const { token } = await callApiAs<{ token: string }>(baseURL, owner.username, 'GET', linkPath);
  const pyotr = await openWindow(browser, { hasTouch: true });
  await pyotr.goto(`/space-invite?token=${token}`);
  await pyotr.getByRole('button', { name: 'Войти' }).tap();
  await pyotr.getByPlaceholder('Email или телефон').fill(hermit.email);
  await pyotr.getByPlaceholder('Пароль').fill(hermit.password);
  await pyotr.getByRole('button', { name: 'Войти', exact: true }).tap();
  await expect(pyotr.getByRole('button', { name: 'Вступить' })).toBeVisible({ timeout: 30_000 });

  await callApiAs(baseURL, owner.username, 'POST', `${linkPath}/reset`);
  await pyotr.reload();
  await expect(pyotr.getByText('Эта ссылка была отозвана')).toBeVisible();
  await pyotr.getByRole('button', { name: 'Назад' }).tap();
  await expect(chatRow(pyotr, 'Игорь Соколов')).toContainText(
    'Приглашение для вступления в пространство «Велоклуб»',
  );
});
