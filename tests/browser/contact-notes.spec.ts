import { readFileSync } from 'node:fs';
import { expect } from '@playwright/test';
import { callApiAs } from './control.ts';
import { composer, createGroup, openFriends, signIn } from './people.ts';
import { test } from './test.ts';

test('a contact gets a name and a note, which survives a failed save, and is found by scanning a QR image', async ({
  browser,
}) => {
  const { igor, friends } = await openFriends(browser);
  const profilePath = `/profile/${friends.marina.userId}`;
  await igor.goto(profilePath);
  await igor.getByRole('button', { name: 'Добавить в контакты' }).click();
  await expect(igor.getByRole('button', { name: 'Добавить в контакты' })).toHaveCount(0);
  await igor.getByRole('button', { name: 'Меню', exact: true }).last().click();
  await igor.getByText('Изменить контакт').click();
  await igor.getByPlaceholder('Имя', { exact: true }).fill('Мариша');
  const note = igor.getByPlaceholder('Заметку видите только Вы');
  await note.fill('Возит верёвки');
  await igor.getByRole('button', { name: 'Назад' }).last().click(); // by mistake
  await igor.getByRole('button', { name: 'Отмена' }).click();
  await igor.context().setOffline(true);
  await igor.getByRole('button', { name: 'Сохранить' }).click();
  await expect(igor.getByText(/Не удалось сохранить/)).toBeVisible();
  await expect(note).toHaveValue('Возит верёвки');
  await igor.context().setOffline(false);
  await igor.getByRole('button', { name: 'Сохранить' }).click();
  await expect(note).toHaveCount(0);
  await expect(igor.getByText('Возит верёвки')).toBeVisible();

  await igor.getByRole('button', { name: /QR/ }).last().click();
  // For screen readers, the code is the first image: they skip the wallpaper behind it.
  await expect(igor.getByRole('dialog').getByRole('img').first()).toHaveAccessibleName(/^QR-код/);
  const download = igor.waitForEvent('download');
  await igor.getByRole('button', { name: 'Скачать' }).click();
  const qrImagePath = await (await download).path();
  await igor.goto('/profile');
  await igor.getByRole('button', { name: /QR/ }).first().click();
  await igor.getByRole('button', { name: /Сканировать/ }).click();
  const chooser = igor.waitForEvent('filechooser');
  await igor.getByRole('button', { name: 'Из галереи' }).click();
  await (await chooser).setFiles({
    name: 'qr.png',
    mimeType: 'image/png',
    buffer: readFileSync(qrImagePath),
  });
  await expect(igor).toHaveURL(new RegExp(profilePath));
  await expect(igor.getByText('Возит верёвки')).toBeVisible();
});

for (const position of ['on screen', 'behind a chat']) {
  test(`an unsaved contact note ${position} disappears when the session is ended on another device`, async ({
    page,
    baseURL,
  }) => {
    const { igor, marina, groupId } = await createGroup(baseURL);
    await signIn(page, igor.email, igor.password);
    await page.goto(`/profile/${marina.userId}`);
    await page.getByRole('button', { name: 'Добавить в контакты' }).click();
    await expect(page.getByRole('button', { name: 'Добавить в контакты' })).toHaveCount(0);
    await page.getByRole('button', { name: 'Меню', exact: true }).last().click();
    await page.getByText('Изменить контакт').click();
    const note = page.getByPlaceholder('Заметку видите только Вы');
    await note.fill('Возит верёвки');
    if (position === 'behind a chat') {
      // As if the user had clicked a notification of the group.
      await page.evaluate((conversationId) => {
        const notification = { id: 'notification', data: { conversationId } };
        navigator.serviceWorker.dispatchEvent(
          new MessageEvent('message', { data: { pressed: notification } }),
        );
      }, groupId);
      await expect(composer(page)).toBeVisible();
    }
    const requestAsIgor = <Result>(method: string, path: string) =>
      callApiAs<Result>(baseURL, igor.username, method, path);
    const { devices } = await requestAsIgor<{ devices: { id: string }[] }>('GET', '/devices/me/sessions');
    await requestAsIgor('DELETE', `/devices/${devices[0]!.id}`);
    await expect(page.getByRole('button', { name: 'Войти', exact: true })).toBeVisible();
    await expect(note).toHaveCount(0);
  });
}
