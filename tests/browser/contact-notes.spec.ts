import { readFileSync } from 'node:fs';
import { expect } from '@playwright/test';
import { openFriends } from './people.ts';
import { test } from './test.ts';

test('a contact gets a name and a note, which a cut line does not lose, and is found by a QR picture', async ({
  browser,
}) => {
  const { igor, friends } = await openFriends(browser);
  const address = `/profile/${friends.marina.userId}`;
  await igor.goto(address);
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
  // Nothing of what is drawn behind the code is read aloud.
  await expect(igor.getByRole('dialog').getByRole('img').first()).toHaveAccessibleName(/^QR-код/);
  const download = igor.waitForEvent('download');
  await igor.getByRole('button', { name: 'Скачать' }).click();
  const picture = await (await download).path();
  await igor.goto('/profile');
  await igor.getByRole('button', { name: /QR/ }).first().click();
  await igor.getByRole('button', { name: /Сканировать/ }).click();
  const chooser = igor.waitForEvent('filechooser');
  await igor.getByRole('button', { name: 'Из галереи' }).click();
  await (await chooser).setFiles({ name: 'qr.png', mimeType: 'image/png', buffer: readFileSync(picture) });
  await expect(igor).toHaveURL(new RegExp(address));
  await expect(igor.getByText('Возит верёвки')).toBeVisible();
});
