import { expect, test, vi } from 'vitest';
import { generateFileKeyB64 } from '@/crypto/attachment-records';
import { encryptRecords } from '@/crypto/encrypted-files';
import { signInNewUser } from '@/storage/test-fixtures';
import { useMediaToastStore } from '../media-toast-store';
import { isStreamingEnabled } from './engine';
import { useAttachmentTransferStore, waitForTransfer } from './index';

const device = vi.hoisted(() => ({ hasSpaceFor: '', downloadCount: 0, encrypted: new Uint8Array() }));
vi.mock('@/api/attachments-api', () => ({ getStreamDownload: async () => ({ url: 'https://x/1' }) }));
vi.mock('@/platform/stored-files', async (original) => {
  const stored = await original<typeof import('@/platform/stored-files')>();
  const createQuotaError = () => Object.assign(new Error('no room left'), { name: 'QuotaExceededError' });
  return {
    ...stored,
    async downloadStoredFile(_url: string, name: string) {
      device.downloadCount += 1;
      if (device.hasSpaceFor === 'nothing') throw createQuotaError();
      const file = await stored.openStoredFile(name);
      await file.write(0, device.encrypted.slice());
      await file.close();
      return 200;
    },
    async openStoredFile(name: string) {
      const file = await stored.openStoredFile(name);
      const isDecryptedFile = name.endsWith('.opening');
      if (!isDecryptedFile || device.hasSpaceFor === 'all') return file;
      return { ...file, write: () => Promise.reject(createQuotaError()) };
    },
  };
});

test('on a full device, a file is downloaded only once, the reason is shown, and the next file is still streamed', async () => {
  signInNewUser();
  const keyB64 = await generateFileKeyB64();
  const plain = new Uint8Array(100_000).fill(7);
  const source = {
    size: () => plain.length,
    read: async (offset: number, length: number) => plain.slice(offset, offset + length),
    close: async () => {},
  };
  const encryptedBytes: number[] = [];
  for await (const record of encryptRecords(source, keyB64)) encryptedBytes.push(...record);
  device.encrypted = Uint8Array.from(encryptedBytes);
  const attachment = {
    attachmentId: '10000000-0000-4000-8000-000000000009',
    name: 'film.mp4',
    mime: 'video/mp4',
    keyB64,
    size: encryptedBytes.length,
    plainSize: plain.length,
    kind: 'file' as const,
  };
  const { startDownload, retryDownload } = useAttachmentTransferStore.getState();
  const waitForEnd = async () => (await waitForTransfer(attachment.attachmentId))?.status;

  device.hasSpaceFor = 'nothing';
  startDownload({ attachment, conversationId: '' });
  expect([await waitForEnd(), device.downloadCount, isStreamingEnabled()]).toEqual(['failed', 1, true]);
  expect(useMediaToastStore.getState().message).toBe('На устройстве закончилось место');

  device.hasSpaceFor = 'the encrypted file';
  retryDownload(attachment.attachmentId);
  expect([await waitForEnd(), device.downloadCount]).toEqual(['failed', 2]);

  device.hasSpaceFor = 'all';
  retryDownload(attachment.attachmentId);
  expect([await waitForEnd(), device.downloadCount]).toEqual(['completed', 2]);
});
