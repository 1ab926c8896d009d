// @vitest-environment jsdom
import { act, createElement } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { type TransferStatus, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { openPage } from '../../../../tests/helpers/page';
import { useCachedAttachmentUri } from './cached-uri';

vi.mock('@/messaging/attachments/cache', async (original) => ({
  ...(await original<object>()),
  getFinalAttachmentPathIfCached: async () => null,
  getFinalAttachmentPathIfCachedSync: () => null,
}));

const { show } = openPage();
const attachment = {
  attachmentId: 'a',
  name: 'a.jpg',
  mime: 'image/jpeg',
  keyB64: 'k',
  size: 9,
  plainSize: 5,
};
const startDownload = vi.fn();
const retryDownload = vi.fn();
let result: ReturnType<typeof useCachedAttachmentUri>;

function Page() {
  result = useCachedAttachmentUri(attachment);
  return null;
}

const setStatus = (status: TransferStatus | null) =>
  act(async () => {
    const transfers = (status ? { a: { status } } : {}) as never;
    useAttachmentTransferStore.setState({ transfers, startDownload, retryDownload });
  });

beforeEach(() => {
  vi.clearAllMocks();
  show();
});

test.each([
  ['is downloaded', null, 1, 0, false],
  ['is downloaded again if it was deleted from the device', 'completed', 0, 1, false],
  ['is not requested twice', 'in_progress', 0, 0, false],
  ['waits for a tap after a failed download', 'failed', 0, 0, true],
  ['waits for a tap if the app was closed during its download', 'paused', 0, 0, true],
  ['waits for a tap after a cancelled download', 'cancelled', 0, 0, true],
] as const)('a missing image %s', async (_, status, starts, retries, isFailed) => {
  await setStatus(status);
  await act(async () => show(createElement(Page)));
  expect([startDownload.mock.calls.length, retryDownload.mock.calls.length]).toEqual([starts, retries]);
  if (starts + retries > 0) await setStatus('in_progress');
  expect(result.isFailed).toBe(isFailed);
});

test('an image that is deleted right after its download waits for a tap', async () => {
  await setStatus('completed');
  await act(async () => show(createElement(Page)));
  await setStatus('in_progress');
  await setStatus('completed');
  expect(result.isFailed).toBe(true);
  expect(retryDownload).toHaveBeenCalledTimes(1);
});
