import { expect, type Page } from '@playwright/test';
import { composer, dropResponse, openFriends } from './people.ts';
import { test } from './test.ts';

/** Returns a photo that is wider than a sticker. */
const drawPhoto = async (page: Page) =>
  Buffer.from(
    await page.evaluate(async () => {
      const canvas = new OffscreenCanvas(900, 600);
      const context = canvas.getContext('2d')!;
      context.fillStyle = 'tomato';
      context.fillRect(150, 0, 600, 600);
      const photo = await canvas.convertToBlob();
      return Array.from(new Uint8Array(await photo.arrayBuffer()));
    }),
  );

test('a photo becomes a sticker in a new pack, whose link adds it for another user', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  await marina.goto('/stickers/create');
  const fileChooser = marina.waitForEvent('filechooser');
  await marina.getByRole('button', { name: 'Выбрать другое фото' }).click();
  await (await fileChooser).setFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await drawPhoto(marina),
  });
  await marina.getByRole('button', { name: '🔥', exact: true }).click();
  await marina.getByPlaceholder('Название набора').fill('Пожар');

  // The upload fails: the next attempt must not create a second pack.
  await marina.route('**/stickers/packs/*/stickers?*', (route) => route.abort(), { times: 2 });
  const saveButton = marina.getByRole('button', { name: 'Сохранить стикер' });
  await saveButton.click();
  await expect(marina.getByText('Не удалось сохранить')).toBeVisible();
  await marina.getByRole('button', { name: 'ОК', exact: true }).click();
  await dropResponse(marina, '**/stickers/packs/*/stickers?*'); // the retry must not create a second sticker
  const stickerAdded = marina.waitForResponse('**/stickers/packs/*/stickers?*');
  await saveButton.click();
  const sticker = await (await stickerAdded).json();
  expect(sticker).toMatchObject({ width: 512, height: 512, emojis: '🔥', mime: 'image/png' });
  await expect(marina.getByPlaceholder('Поиск чатов')).toBeVisible();

  await marina.goto('/stickers/settings');
  await expect(marina.getByText('1 стикер · мой набор')).toHaveCount(1);
  await marina.goto('/');
  await marina.getByRole('button', { name: /Игорь Соколов/ }).click();
  await expect(composer(marina)).toBeVisible();
  await composer(marina).fill(`${new URL(marina.url()).origin}/getstickers/${sticker.packId}`);
  await marina.getByRole('button', { name: 'Отправить', exact: true }).click();

  await igor
    .getByRole('log')
    .getByText(/getstickers/)
    .click();
  const packDialog = igor.getByRole('dialog');
  await expect(packDialog.getByText('Пожар')).toBeVisible();
  await packDialog.getByRole('button', { name: 'Добавить 1 стикер' }).click();
  await expect(packDialog.getByRole('button', { name: 'Удалить 1 стикер' })).toBeVisible();

  await igor.context().setOffline(true);
  await packDialog.getByRole('button', { name: 'Удалить 1 стикер' }).click();
  await expect(igor.getByText('Не получилось')).toBeVisible();
  await expect(packDialog.getByRole('button', { name: 'Удалить 1 стикер' })).toBeVisible();
});

test('an unfinished sticker is not discarded without confirmation', async ({ browser }) => {
  const { marina } = await openFriends(browser);
  await marina.getByRole('button', { name: 'Эмодзи, GIF и стикеры' }).click();
  await marina.getByRole('tab', { name: 'Стикеры' }).click();
  const fileChooser = marina.waitForEvent('filechooser');
  await marina.getByRole('button', { name: 'Создать' }).click();
  await (await fileChooser).setFiles({
    name: 'a.png',
    mimeType: 'image/png',
    buffer: await drawPhoto(marina),
  });
  const titleField = marina.getByPlaceholder('Название набора');
  await titleField.fill('Пожар');
  const leavePrompt = marina.getByText('Выйти без сохранения?');
  await marina.getByRole('button', { name: 'Назад' }).last().click();
  await expect(leavePrompt).toBeVisible();
  await marina.getByRole('button', { name: 'Отмена' }).click();
  await expect(leavePrompt).toHaveCount(0);
  await expect(titleField).toHaveValue('Пожар');

  await marina.goBack();
  await marina.getByRole('button', { name: 'Выйти', exact: true }).click();
  await expect(titleField).toHaveCount(0);
  await expect(composer(marina)).toBeVisible();
});
