import { readFileSync } from 'node:fs';
import { expect } from '@playwright/test';
import { type FileDescription, sendEncryptedFileTo } from '../helpers/encrypted-files.ts';
import { callApiAs } from './control.ts';
import { createFriends, signIn, WIDE } from './people.ts';
import { test } from './test.ts';

const FILES: [path: string, FileDescription][] = [
  ['veshchi.pdf', { name: 'Вещи.pdf', mime: 'application/pdf', kind: 'file' }],
  ['timur.mp4', { name: 'note.mp4', mime: 'video/mp4', kind: 'video_note', durationSeconds: 4 }],
  ['ozero.mp4', { name: 'Озеро.mp4', mime: 'video/mp4', kind: 'video', durationSeconds: 7 }],
  [
    'marina.m4a',
    { name: 'voice.m4a', mime: 'audio/mp4', kind: 'audio', durationSeconds: 4, waveform: [0.2, 0.8, 0.5] },
  ],
];

for (const [size, options] of [
  ['wide', WIDE],
  ['phone', { hasTouch: true, viewport: { width: 390, height: 844 } }],
] as const) {
  test(`voice messages and videos in posts play in the feed (${size})`, async ({ browser, baseURL }) => {
    const { igor, marina } = await createFriends(baseURL);
    await callApiAs(baseURL, marina.username, 'POST', `/contacts/${igor.userId}`);
    const feed = await callApiAs<{ conversationId: string }>(
      baseURL,
      marina.username,
      'POST',
      '/feed/my',
      {},
    );
    for (const [path, description] of FILES) {
      const bytes = readFileSync(`server/demo/files/${path}`);
      const read = (start: number, length: number) => bytes.subarray(start, start + length);
      await sendEncryptedFileTo(
        baseURL,
        marina.username,
        feed.conversationId,
        description,
        bytes.length,
        read,
      );
    }
    const page = await browser.newPage(options);
    await signIn(page, igor.email, igor.password);
    await page.getByRole('tab', { name: 'Лента' }).click();

    const cards = page.getByRole('article');
    const viewer = page.getByRole('dialog', { name: 'Просмотр видео' });
    for (const [name, container] of [
      ['Слушать голосовое сообщение', cards],
      [/^(Скачать видео|Видео)$/, viewer],
    ] as const) {
      // The first click may only download the file.
      await expect(async () => {
        await cards.getByRole('button', { name }).click({ position: { x: 20, y: 20 }, timeout: 1000 });
        await expect(container.getByRole('button', { name: 'Пауза' })).toBeVisible({ timeout: 1000 });
      }).toPass();
    }
    await page.keyboard.press('Escape');
    await expect(viewer).toBeHidden();
    await expect(cards.getByRole('button', { name: 'Вещи.pdf' })).toBeEnabled();
  });
}
