import { expect } from '@playwright/test';
import { sendEncryptedFile } from '../helpers/encrypted-files.ts';
import { createFriends, signIn } from './people.ts';
import { test } from './test.ts';

const UNDECODABLE_FILE = Buffer.from('a format that only newer phones know');

for (const { label, name, mime, kind, text } of [
  {
    label: 'Видео',
    name: 'озеро.mp4',
    mime: 'video/mp4',
    kind: 'video',
    text: 'Не удалось воспроизвести видео',
  },
  {
    label: 'Фото',
    name: 'озеро.heic',
    mime: 'image/heic',
    kind: 'image',
    text: 'Не удалось открыть изображение',
  },
] as const) {
  test(`${name}, which the browser cannot display, can be downloaded instead`, async ({ page, baseURL }) => {
    const { igor, marina } = await createFriends(baseURL);
    const file = { name, mime, kind, durationSeconds: 7 };
    await sendEncryptedFile(
      baseURL,
      marina.username,
      igor.userId,
      file,
      UNDECODABLE_FILE.length,
      () => UNDECODABLE_FILE,
    );
    await signIn(page, igor.email, igor.password);
    await page.getByRole('button', { name: /Марина Ветрова/ }).click();
    await page.getByRole('log').getByRole('button', { name: label }).click();
    await expect(page.getByText(text)).toBeVisible();
    const downloadStarted = page.waitForEvent('download');
    await page.getByRole('button', { name: 'Скачать', exact: true }).click();
    expect((await downloadStarted).suggestedFilename()).toBe(name);
  });
}
