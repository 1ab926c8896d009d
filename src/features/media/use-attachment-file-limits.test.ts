// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import { saveStorageSettings } from '@/messaging/attachments/storage-settings';
import type { MessageAttachment } from '@/model/contents/attachments';
import { openStoredFile } from '@/platform/stored-files';
import { signInNewUser } from '@/storage/test-fixtures';
import { openPage } from '../../../tests/helpers/page';
import { useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';

const VIDEO_BYTES = 60_000;
const streamDownload = vi.hoisted(() => vi.fn(async () => {}));
vi.mock('@/api/attachments-api', () => ({ getStreamDownload: async () => ({ url: 'https://x/1' }) }));
vi.mock('@/messaging/attachments/transfer-requests', async (original) => ({
  ...(await original<object>()),
  streamDownload,
}));
vi.mock('@/messaging/attachments/cache', async (original) => {
  const cache = await original<typeof import('@/messaging/attachments/cache')>();
  const finalizeStreamedDownload = async (video: MessageAttachment) =>
    (await openStoredFile(cache.finalAttachmentPath(video))).write(0, new Uint8Array(VIDEO_BYTES));
  return { ...cache, finalizeStreamedDownload };
});

const { show } = openPage();

function Video({ attachment }: { attachment: MessageAttachment }) {
  const file = useAttachmentFile(attachment);
  useDownloadWhenShown(file, true);
  return file.status;
}

const video = (attachmentId: string) => {
  const file = {
    name: 'film.mp4',
    mime: 'video/mp4',
    keyB64: 'k',
    size: VIDEO_BYTES,
    plainSize: VIDEO_BYTES,
  };
  return createElement(Video, { key: attachmentId, attachment: { ...file, attachmentId } });
};

const wait = () => act(() => new Promise((resolve) => setTimeout(resolve, 50)));
const waitForText = (text: string) =>
  vi.waitFor(async () => {
    await wait();
    expect(document.body.textContent).toBe(text);
  });

test('videos over the cache limit are downloaded once each, and an evicted one waits for a tap', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  signInNewUser();
  await saveStorageSettings({ maxCacheBytes: 100_000, maxAgeDays: null, autoDownload: {} as never });
  show(video('one'), video('two'));
  await waitForText('availableavailable');
  for (let round = 0; round < 10; round++) await wait();
  expect(document.body.textContent).toBe('availableavailable');
  expect(streamDownload).toHaveBeenCalledTimes(2);

  vi.setSystemTime(Date.now() + 60_000);
  show(video('three'));
  await waitForText('available');
  show(video('one'), video('three'));
  await waitForText('missingavailable');
  expect(streamDownload).toHaveBeenCalledTimes(3);
  vi.useRealTimers();
});
