import { expect, test, vi } from 'vitest';
import { generateFileKeyB64 } from '@/crypto/attachment-records';
import { encryptRecords } from '@/crypto/encrypted-files';
import { signInNewUser } from '@/storage/test-fixtures';
import { useMediaToastStore } from '../media-toast-store';
import { isStreamingEnabled } from './engine';
import { useAttachmentTransferStore, waitForTransfer } from './index';

const device = vi.hoisted(() => ({ hasRoomFor: '', fetched: 0, sealed: new Uint8Array() }));
vi.mock('@/api/attachments-api', () => ({ getStreamDownload: async () => ({ url: 'https://x/1' }) }));
vi.mock('@/platform/stored-files', async (original) => {
  const stored = await original<typeof import('@/platform/stored-files')>();
  const createQuotaError = () => Object.assign(new Error('no room left'), { name: 'QuotaExceededError' });
  return {
    ...stored,
    async downloadStoredFile(_url: string, name: string) {
      device.fetched += 1;
      if (device.hasRoomFor === 'nothing') throw createQuotaError();
      const file = await stored.openStoredFile(name);
      await file.write(0, device.sealed.slice());
      await file.close();
      return 200;
    },
    async openStoredFile(name: string) {
      const file = await stored.openStoredFile(name);
      if (!name.endsWith('.opening') || device.hasRoomFor === 'all') return file;
      return { ...file, write: () => Promise.reject(createQuotaError()) };
    },
  };
});

test('on a full device a file is fetched once, the reason is shown, and the next file is still streamed', async () => {
  signInNewUser();
  const keyB64 = await generateFileKeyB64();
  const plain = new Uint8Array(100_000).fill(7);
  const source = {
    size: () => plain.length,
    read: async (offset: number, length: number) => plain.slice(offset, offset + length),
    close: async () => {},
  };
  const records: number[] = [];
  for await (const record of encryptRecords(source, keyB64)) records.push(...record);
  device.sealed = Uint8Array.from(records);
  const attachment = {
    ...{ attachmentId: '10000000-0000-4000-8000-000000000009', name: 'film.mp4', mime: 'video/mp4' },
    ...{ keyB64, size: records.length, plainSize: plain.length, kind: 'file' as const },
  };
  const { startDownload, retryDownload } = useAttachmentTransferStore.getState();
  const end = async () => (await waitForTransfer(attachment.attachmentId))?.status;

  device.hasRoomFor = 'nothing';
  startDownload({ attachment, conversationId: '' });
  expect([await end(), device.fetched, isStreamingEnabled()]).toEqual(['failed', 1, true]);
  expect(useMediaToastStore.getState().message).toBe('На устройстве закончилось место');

  device.hasRoomFor = 'the sealed file';
  retryDownload(attachment.attachmentId);
  expect([await end(), device.fetched]).toEqual(['failed', 2]);

  device.hasRoomFor = 'all';
  retryDownload(attachment.attachmentId);
  expect([await end(), device.fetched]).toEqual(['completed', 2]);
});
