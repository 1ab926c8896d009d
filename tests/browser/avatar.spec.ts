import { readFileSync } from 'node:fs';
import { expect, type Page } from '@playwright/test';
import { openFriends } from './people.ts';
import { test } from './test.ts';
import { createFinger } from './touch.ts';

const PHOTO = readFileSync('server/demo/files/zakat.jpg');

async function pickAvatar(page: Page, buffer: Buffer, mimeType = 'image/jpeg') {
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Изменить фото' }).click();
  await (await chooser).setFiles({ name: 'photo.jpg', mimeType, buffer });
}

test('a user crops an avatar, and others see it', async ({ browser }) => {
  const { igor, marina } = await openFriends(browser);
  const dialog = marina.getByRole('dialog', { name: 'Обрежьте фото' });
  await marina.goto('/profile');
  for (const mimeType of ['image/jpeg', 'application/pdf']) {
    await pickAvatar(marina, Buffer.from('no picture'), mimeType);
    await expect(dialog.getByText('Не удалось загрузить изображение')).toBeVisible();
    await marina.keyboard.press('Escape');
    await expect(dialog).toHaveCount(0);
  }

  await pickAvatar(marina, PHOTO);
  const photo = dialog.locator('img');
  const getLeft = () => photo.evaluate((image) => image.getBoundingClientRect().left);
  await expect(photo).toBeVisible();
  const leftBefore = await getLeft();
  await (await createFinger(marina)).swipe({ x: 200, y: 400 }, { x: 240, y: 400 });
  await expect.poll(getLeft).toBeGreaterThan(leftBefore + 20);
  await dialog.getByRole('button', { name: 'Обрезать' }).tap();
  await expect(dialog).toHaveCount(0);

  await igor.reload(); // no event reports it: others see it when they next load their chats
  const row = igor.getByRole('button', { name: /Марина Ветрова/ }).first();
  await expect(row.locator('img').first()).toBeVisible(); // without an avatar, the row shows her initials
});
