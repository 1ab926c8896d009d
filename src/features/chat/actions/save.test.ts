import { beforeEach, expect, test, vi } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { MessageAttachment } from '@/model/contents/attachments';
import type { MessageRow } from '@/model/types/timeline';
import { type AttachmentTransfer, useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { useMediaToastStore } from '@/store/media-toast-store';
import type { ChatView } from '../chat-view';
import { copyMessageImage, saveFiles } from './save';

/** Attachment ids. */
const onDevice = vi.hoisted(() => new Set<string>());
vi.mock('@/messaging/attachments/cache', async (load) => ({
  ...(await load<object>()),
  getFinalAttachmentPathIfCached: async ({ attachmentId }: MessageAttachment) =>
    onDevice.has(attachmentId) ? `file:///${attachmentId}` : null,
}));
const copyImageToClipboard = vi.hoisted(() => vi.fn(async (_uri: Promise<string | null>) => true));
vi.mock('@/features/media/gallery/save-file', () => ({ copyImageToClipboard }));

const transfer = (status: AttachmentTransfer['status']) => ({ status }) as AttachmentTransfer;
const startDownload = vi.fn(({ attachment }: { attachment: MessageAttachment }) => {
  if (attachment.attachmentId !== 'unreachable') onDevice.add(attachment.attachmentId);
});
const retryDownload = vi.fn((id: string) => void onDevice.add(id));

beforeEach(() => {
  onDevice.clear();
  onDevice.add('cached');
  useAttachmentTransferStore.setState({
    startDownload,
    retryDownload,
    transfers: { evicted: transfer('completed') },
  });
});

test.each([
  [['cached'], true, 'Сохранено'],
  [['cached', 'unreachable', 'remote', 'evicted'], true, 'Сохранено (3 из 4)'],
  [['unreachable'], true, 'Не удалось сохранить — не удалось скачать файл'],
  [['cached', 'unreachable'], false, 'Не удалось сохранить файл'],
])('saving files that are %s (accepted by the platform: %s) reports "%s"', async (ids, isAccepted, toast) => {
  const view = { store: createStore(() => ({ menu: {} })) } as unknown as ChatView;
  const destination = {
    label: '',
    successText: 'Сохранено',
    accepts: () => true,
    save: async () => isAccepted,
  };
  const files = ids.map((attachmentId) => ({ attachmentId }) as MessageAttachment);
  await saveFiles(view, destination, files);
  expect(useMediaToastStore.getState().message).toBe(toast);
});

test.each([
  ['second', 'second'],
  [null, 'first'],
])('in an album whose menu was opened on the %s image, the %s one is copied', async (imageId, copied) => {
  const view = { store: createStore(() => ({ menu: { imageId } })) } as unknown as ChatView;
  const attachments = ['first', 'second'].map((attachmentId) => ({ attachmentId, kind: 'image' }));
  void copyMessageImage(view, { attachments } as unknown as MessageRow);
  // Already called, because browsers only allow it right after the click.
  expect(await copyImageToClipboard.mock.lastCall?.[0]).toBe(`file:///${copied}`);
});
