import { setTimeout as sleep } from 'node:timers/promises';
import { beforeEach, expect, jest, test } from '@jest/globals';
import { waitFor } from '@testing-library/react-native/pure';
import { Directory, File, Paths } from 'expo-file-system';
import { finalAttachmentPath } from '@/messaging/attachments/cache';
import { applyStorageLimits } from '@/messaging/storage-usage';
import { findStoredFile } from '@/platform/stored-files';
import {
  moveUploadToComposer,
  resumeDeferredTransfers,
  useAttachmentTransferStore,
  waitForTransfer,
} from '@/store/attachment-transfer-store';
import { afterRun } from '@/store/attachment-transfer-store/engine';

const mockComplete = jest.fn(async () => {});
jest.mock('@/api/attachments-api', () => ({
  getStreamUpload: async () => null,
  getAttachmentStatus: async () => null,
  createAttachmentSession: async () => ({ attachmentId: 'sent', uploadKind: 'SINGLE', singleUploadUrl: '' }),
  completeAttachment: () => mockComplete(),
}));
jest.mock('@/messaging/attachments/transfer-requests', () => ({ uploadWhole: async () => {} }));
const mockCompress = jest.fn<(uri: string) => Promise<string | null>>();
jest.mock('@/platform/video-compressor', () => ({
  compressVideo: (uri: string) => mockCompress(uri),
}));

function createFile(size: number, ...pathParts: string[]) {
  const file = new File(Paths.cache, ...pathParts);
  file.create({ intermediates: true, overwrite: true });
  file.write(new Uint8Array(size));
  return file;
}

function sendVideo(transferId: string) {
  const { uri: localUri } = createFile(1000, 'ImagePicker', `${transferId}.mp4`);
  const video = { name: 'a.mp4', mime: 'video/mp4', kind: 'video', conversationId: 'chat' } as const;
  useAttachmentTransferStore.getState().startUpload({ ...video, transferId, localUri, compressVideo: true });
}

/** Named like the compressor's files. */
const COMPRESSED_NAME = '0a1b2c3d-0000-4000-8000-000000000000.mp4';

const listFiles = (folder: string): string[] =>
  new Directory(Paths.cache, folder).exists
    ? new Directory(Paths.cache, folder).list().map(({ name }) => name)
    : [];

beforeEach(() => {
  mockCompress.mockReset().mockImplementation(async () => createFile(100, COMPRESSED_NAME).uri);
});

test('a video whose upload was postponed is only compressed once, and leaves a single copy', async () => {
  mockComplete.mockRejectedValueOnce(new Error('network failure'));
  sendVideo('1');
  await new Promise<void>((resolve) => afterRun('1', resolve));
  resumeDeferredTransfers();
  await new Promise<void>((resolve) => afterRun('1', resolve));
  expect(mockCompress).toHaveBeenCalledTimes(1);
  expect(findStoredFile(finalAttachmentPath({ attachmentId: 'sent', name: 'a.mp4' }))?.size).toBe(100);
  expect([findStoredFile(COMPRESSED_NAME), listFiles('uploads')]).toEqual([null, []]);
});

test('a video can be taken back into the composer while the phone is still compressing it', async () => {
  mockCompress.mockReturnValue(new Promise(() => {}));
  sendVideo('2');
  await waitFor(() => expect(mockCompress).toHaveBeenCalled());
  const move = moveUploadToComposer('2', async () => undefined).then(() => 'moved');
  expect(await Promise.race([move, sleep(10_000, 'timed out', { ref: false })])).toBe('moved');
});

test('copies made by the picker are deleted after a day, except those that an unsent message needs', async () => {
  mockComplete.mockRejectedValueOnce(new Error('refused'));
  sendVideo('3');
  await waitForTransfer('3');
  jest.spyOn(Date, 'now').mockReturnValue(Date.now() + 2 * 86_400_000);
  await applyStorageLimits();
  expect(listFiles('ImagePicker')).not.toContain('3.mp4');
  expect(listFiles('uploads')).toContain('3.source');
  useAttachmentTransferStore.getState().retryUpload('3');
  expect((await waitForTransfer('3'))?.status).toBe('completed');
});
