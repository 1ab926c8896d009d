// @vitest-environment jsdom
import { act, createElement } from 'react';
import { expect, test, vi } from 'vitest';
import type { MessageAttachment } from '@/model/contents/attachments';
import { type TransferStatus, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { openPage } from '../../../tests/helpers/page';
import { filePlace, useAttachmentFile, useDownloadWhenShown } from './use-attachment-file';

test.each([
  ['is not looked up yet', undefined, undefined, undefined, 'unknown'],
  ['was never fetched', null, undefined, undefined, 'absent'],
  ['is being fetched', null, undefined, 'in_progress', 'coming'],
  ['has just come and is looked up', null, 'in_progress', 'completed', 'coming'],
  ['has left the device since it came', null, 'completed', 'completed', 'absent'],
  ['was broken off with the app', null, undefined, 'paused', 'failed'],
  ['was cancelled', null, 'in_progress', 'cancelled', 'cancelled'],
  ['is here, whatever its transfer says', 'file:a', 'failed', 'failed', 'here'],
] as const)('a file that %s', (_, uri, lookedUpWith, status, place) => {
  expect(filePlace({ uri, status: lookedUpWith }, status)).toBe(place);
});

const { show } = openPage();
const retryDownload = vi.fn();

function Bubble({ attachment }: { attachment: MessageAttachment }) {
  useDownloadWhenShown(useAttachmentFile(attachment), false);
  return null;
}

test.each<[string, TransferStatus, number]>([
  ['that the end of the app has broken off goes on, once', 'paused', 1],
  ['that has failed goes on, once', 'failed', 1],
  ['that somebody has stopped waits for him', 'cancelled', 0],
])('a download %s', async (_, status, times) => {
  retryDownload.mockClear();
  useAttachmentTransferStore.setState({ retryDownload, transfers: { [status]: { status } } as never });
  const file = { name: 'a.ogg', mime: 'audio/ogg', keyB64: 'k', size: 9, plainSize: 5 };
  const bubble = createElement(Bubble, { attachment: { ...file, attachmentId: status } });
  for (const shown of [bubble, null, bubble]) await act(async () => show(shown));
  expect(retryDownload).toHaveBeenCalledTimes(times);
});
