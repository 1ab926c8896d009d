import { randomBytes } from 'node:crypto';
import { expect, test } from '@playwright/test';
import { sealFile } from '../../server/demo/seal-file.ts';
import { act, say } from './control.ts';
import { newFriends, signIn } from './people.ts';

const SECONDS = 100;
const BYTES_PER_SECOND = 176_400;

/** Silence as a player expects it. */
function silentSong(seconds: number) {
  const length = seconds * BYTES_PER_SECOND;
  const song = Buffer.alloc(44 + length);
  song.write('RIFF    WAVEfmt ');
  song.writeUInt32LE(36 + length, 4);
  const [format, channels, rate, frameBytes, sampleBits] = [1, 2, 44_100, 4, 16];
  song.writeUInt32LE(16, 16);
  song.writeUInt16LE(format, 20);
  song.writeUInt16LE(channels, 22);
  song.writeUInt32LE(rate, 24);
  song.writeUInt32LE(BYTES_PER_SECOND, 28);
  song.writeUInt16LE(frameBytes, 32);
  song.writeUInt16LE(sampleBits, 34);
  song.write('data', 36);
  song.writeUInt32LE(length, 40);
  return song;
}

/** Sends a song sealed, as the app would. */
async function sendSong(pageUrl: string | undefined, as: string, userId: string, song: Buffer) {
  const ask = <Answer>(path: string, body: object) => act<Answer>(pageUrl, as, 'POST', path, body);
  const { conversation } = await ask<{ conversation: { id: string } }>('/conversations/direct', { userId });
  const key = randomBytes(32);
  const sealed = sealFile(song, key);
  const size = sealed.length;
  const { attachmentId } = await ask<{ attachmentId: string }>(
    `/conversations/${conversation.id}/attachments`,
    { size },
  );
  const { url } = await act<{ url: string }>(
    pageUrl,
    as,
    'GET',
    `/attachments/${attachmentId}/stream-upload`,
  );
  const headers = { 'Content-Range': `bytes 0-${size - 1}/${size}` };
  expect(await fetch(url, { method: 'PUT', headers, body: sealed })).toMatchObject({ ok: true });
  await ask(`/attachments/${attachmentId}/complete`, {});
  const file = {
    attachmentId,
    keyB64: key.toString('base64'),
    name: 'Тишина.wav',
    mime: 'audio/wav',
    kind: 'audio',
    size,
    plainSize: song.length,
  };
  await say(pageUrl, as, conversation.id, [` ATT1 ${JSON.stringify({ c: '', a: [file] })}`]);
}

test('a song plays from its middle while it is still on its way', async ({ page, baseURL }) => {
  const { igor, marina } = await newFriends(baseURL);
  await sendSong(baseURL, marina.username, igor.userId, silentSong(SECONDS));
  await signIn(page, igor.email, igor.password);
  await page.waitForFunction(() => navigator.serviceWorker.controller);

  // The file itself never comes: players ask for pieces.
  let held = 0;
  await page.context().route(/\/storage\//, (route) => {
    if (route.request().headers().range) return route.continue();
    held += 1;
  });
  await page.getByRole('button', { name: /Марина Ветрова/ }).click();
  await page.getByRole('button', { name: 'Слушать: Тишина' }).click();
  const position = page.getByRole('slider', { name: 'Перемотка' }).last(); // over the chat
  const seconds = async () => Number(await position.getAttribute('aria-valuenow'));
  await expect(position).toHaveAttribute('aria-valuemax', String(SECONDS));
  await expect.poll(seconds).toBeGreaterThan(0);
  await position.click(); // in its middle
  await expect.poll(seconds).toBeGreaterThan(SECONDS / 2 + 1);
  expect(held).toBe(1);
});
