import { readFileSync } from 'node:fs';
import { expect } from '@playwright/test';
import { sendEncryptedFile } from '../helpers/encrypted-files.ts';
import { sendMessagesAs } from './control.ts';
import { openFriends } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

const PHOTO = readFileSync('server/demo/files/zakat.jpg');
const SONG = readFileSync('server/demo/files/ugli.mp3');

test('a photo in the shared media leads to its message, also the second time', async ({
  browser,
  baseURL,
}) => {
  const { igor, friends } = await openFriends(browser);
  const description = {
    name: 'Закат.jpg',
    mime: 'image/jpeg',
    kind: 'image',
    width: 1280,
    height: 960,
  } as const;
  const { username } = friends.marina;
  await sendEncryptedFile(
    baseURL,
    username,
    friends.igor.userId,
    description,
    PHOTO.length,
    (start, length) => PHOTO.subarray(start, start + length),
  );
  const laterTexts = Array.from({ length: 30 }, (_, index) => `После заката ${index + 1}`);
  await sendMessagesAs(baseURL, username, friends.igor.username, laterTexts);
  const timeline = igor.getByRole('log');
  const photo = igor.getByRole('button', { name: 'Фото', exact: true });
  for (const _ of ['first', 'again']) {
    await igor.getByRole('button', { name: /К последнему сообщению/ }).click();
    await expect(timeline.getByText('После заката 30')).toBeInViewport();
    await igor
      .getByRole('button', { name: /Марина Ветрова/ })
      .last()
      .click();
    await photo.last().click({ button: 'right' });
    await igor.getByRole('menuitem', { name: 'Перейти к сообщению' }).click();
    await expect(timeline.getByRole('button', { name: 'Фото', exact: true })).toBeInViewport();
  }
});

test('a long press selects a song instead of playing it, and a deleted song disappears from the list', async ({
  browser,
  baseURL,
}) => {
  const { marina, friends } = await openFriends(browser);
  const { username } = friends.igor;
  const description = { name: 'Угли.mp3', mime: 'audio/mpeg', kind: 'audio' } as const;
  await sendEncryptedFile(
    baseURL,
    username,
    friends.marina.userId,
    description,
    SONG.length,
    (start, length) => SONG.subarray(start, start + length),
  );
  await marina
    .getByRole('button', { name: /Игорь Соколов/ })
    .last()
    .tap();
  await marina.getByRole('tab', { name: 'Музыка' }).tap();
  const song = marina.getByRole('button', { name: /^Слушать/ }).last();
  const { x, y, width, height } = (await song.boundingBox())!;
  const finger = await createFinger(marina);
  const select = () => finger.hold({ x: x + width / 2, y: y + height / 2 });
  await select();
  await expect(marina.getByRole('checkbox', { checked: true })).toHaveCount(1);
  await marina.keyboard.press('Escape');
  await expect(marina.getByRole('checkbox')).toHaveCount(0);
  await select();
  await marina.getByRole('button', { name: 'Удалить' }).tap();
  await marina.getByRole('dialog').getByRole('button', { name: 'Удалить' }).tap();
  await expect(marina.getByText('Здесь будет музыка из этого чата')).toBeVisible();
});
