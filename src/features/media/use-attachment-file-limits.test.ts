// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { saveStorageSettings } from '@/messaging/attachments/storage-settings';
import type { MessageAttachment } from '@/model/contents/attachments';
import { openStoredFile } from '@/platform/stored-files';
import { signInNewUser } from '@/storage/test-fixtures';
import { openPage } from '../../../tests/helpers/page';
import { useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';

const FILM_BYTES = 60_000;
const fetched = vi.hoisted(() => vi.fn(async () => {}));
vi.mock('@/api/attachments-api', () => ({ getStreamDownload: async () => ({ url: 'https://x/1' }) }));
vi.mock('@/messaging/attachments/transfer-requests', async (original) => ({
  ...(await original<object>()),
  streamDownload: fetched,
}));
vi.mock('@/messaging/attachments/cache', async (original) => {
  const cache = await original<typeof import('@/messaging/attachments/cache')>();
  const finalizeStreamedDownload = async (film: MessageAttachment) =>
    (await openStoredFile(cache.finalAttachmentPath(film))).write(0, new Uint8Array(FILM_BYTES));
  return { ...cache, finalizeStreamedDownload };
});

const { show } = openPage();

function Film({ attachment }: { attachment: MessageAttachment }) {
  const file = useAttachmentFile(attachment);
  useDownloadWhenShown(file, true);
  return file.place;
}

const film = (attachmentId: string) => {
  const file = { name: 'film.mp4', mime: 'video/mp4', keyB64: 'k', size: FILM_BYTES, plainSize: FILM_BYTES };
  return createElement(Film, { key: attachmentId, attachment: { ...file, attachmentId } });
};

const wait = () => act(() => new Promise((resolve) => setTimeout(resolve, 50)));
const untilShown = (text: string) =>
  vi.waitFor(async () => {
    await wait();
    expect(document.body.textContent).toBe(text);
  });

test('videos over the cache limit are downloaded once each, and an evicted one waits for a tap', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  signInNewUser();
  await saveStorageSettings({ maxCacheBytes: 100_000, maxAgeDays: null, autoDownload: {} as never });
  show(film('one'), film('two'));
  await untilShown('herehere');
  for (let looks = 0; looks < 10; looks++) await wait();
  expect(document.body.textContent).toBe('herehere');
  expect(fetched).toHaveBeenCalledTimes(2);

  vi.setSystemTime(Date.now() + 60_000);
  show(film('three'));
  await untilShown('here');
  show(film('one'), film('three'));
  await untilShown('absenthere');
  expect(fetched).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});
