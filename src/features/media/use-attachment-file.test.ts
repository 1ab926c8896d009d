// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { MessageAttachment } from '@/model/contents/attachments';
import { type TransferStatus, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { openPage } from '../../../tests/helpers/page';
import { getFileStatus, useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';

test.each([
  ['has not been looked up yet', 'unknown', undefined, undefined, undefined],
  ['was never downloaded', 'missing', null, undefined, undefined],
  ['is being downloaded', 'downloading', null, undefined, 'in_progress'],
  ['was just downloaded and is being looked up', 'downloading', null, 'in_progress', 'completed'],
  ['was deleted after its download', 'missing', null, 'completed', 'completed'],
  ['was interrupted by closing the app', 'failed', null, undefined, 'paused'],
  ['was cancelled', 'cancelled', null, 'in_progress', 'cancelled'],
  ['is on the device despite a failed transfer', 'available', 'file:a', 'failed', 'failed'],
] as const)('a file that %s is %s', (_, expected, uri, statusAtLookup, status) => {
  expect(getFileStatus({ uri, transferStatus: statusAtLookup }, status)).toBe(expected);
});

const { show } = openPage();
const retryDownload = vi.fn();

function Bubble({ attachment, allowed }: { attachment: MessageAttachment; allowed: boolean }) {
  useDownloadWhenShown(useAttachmentFile(attachment), allowed);
  return null;
}

test.each<[string, TransferStatus, string, boolean, number]>([
  ['interrupted by closing the app continues, once', 'paused', 'video/mp4', true, 1],
  ['that the settings do not allow waits for a tap', 'paused', 'video/mp4', false, 0],
  ['of a photo that failed continues, once', 'failed', 'image/jpeg', true, 1],
  ['of a video that failed waits for a tap', 'failed', 'video/mp4', true, 0],
  ['that the user has cancelled waits for a tap', 'cancelled', 'image/jpeg', true, 0],
])('a download %s', async (name, status, mime, allowed, times) => {
  retryDownload.mockClear();
  const attachmentId = name; // each case needs its own, because a download is retried once per attachment
  useAttachmentTransferStore.setState({ retryDownload, transfers: { [attachmentId]: { status } } as never });
  const attachment = { attachmentId, name: 'a', mime, keyB64: 'k', size: 9, plainSize: 5 };
  const bubble = createElement(Bubble, { attachment, allowed });
  for (const element of [bubble, null, bubble]) await act(async () => show(element));
  expect(retryDownload).toHaveBeenCalledTimes(times);
});

test('a video that failed in the previous run of the app is not downloaded again automatically', async () => {
  const startDownload = vi.fn();
  let finishReading = () => {};
  const reading = new Promise<void>((resolve) => (finishReading = resolve));
  useAttachmentTransferStore.setState({ startDownload, hydrate: () => reading, transfers: {} });
  const video = (attachmentId: string) => {
    const attachment = { attachmentId, name: 'a', mime: 'video/mp4', keyB64: 'k', size: 9, plainSize: 5 };
    return createElement(Bubble, { key: attachmentId, attachment, allowed: true });
  };
  await act(async () => show(video('failed'), video('new')));
  await act(async () => {
    useAttachmentTransferStore.setState({ transfers: { failed: { status: 'failed' } } as never });
    finishReading();
  });
  expect(startDownload.mock.calls.map(([{ attachment }]) => attachment.attachmentId)).toEqual(['new']);
});
