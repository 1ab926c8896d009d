import { expect, test, vi } from 'vitest';
import { finalAttachmentPath, uploadSourceFile } from '@/messaging/attachments/cache';
import { addSourceForTest, findStoredFile, openStoredFile } from '@/platform/stored-files.node';
import { runWebDbOperation } from '@/storage/db-queues';
import { getLocalDb } from '@/storage/local-db';
import { signInNewUser } from '@/storage/test-fixtures';
import { useAttachmentTransferStore, waitForTransfer } from '.';

const attachmentId = '10000000-0000-4000-8000-000000000001';
vi.mock('@/api/attachments-api', () => ({
  createAttachmentSession: async () => ({
    attachmentId,
    uploadKind: 'SINGLE',
    singleUploadUrl: 'https://x/1',
  }),
  getStreamUpload: async () => null,
  completeAttachment: async () => {},
}));

vi.mock('@/platform/video-compressor', () => ({ compressVideo: async () => 'file:///cache/small.mp4' }));

test('a compressed video replaces the original without being copied, because the app may close meanwhile', async () => {
  signInNewUser();
  vi.stubGlobal('fetch', async () => new Response(null));
  const importFile = vi.spyOn(await import('@/platform/stored-files'), 'importFile');
  addSourceForTest('content://film', new Uint8Array(3000));
  await (await openStoredFile('small.mp4')).write(0, new Uint8Array(100));
  const file = { name: 'film.mp4', mime: 'video/mp4', kind: 'video' as const, localUri: 'content://film' };
  const { startUpload } = useAttachmentTransferStore.getState();
  startUpload({ ...file, transferId: 'film_0', conversationId: 'chat', compressVideo: true });
  expect(await waitForTransfer('film_0')).toMatchObject({ status: 'completed', plainSize: 100 });
  expect(importFile.mock.calls.map(([uri]) => uri)).toEqual(['content://film']);
});

test('interrupted uploads are found even if the device could not be read at first', async () => {
  const storage = await import('@/storage/attachment-transfers');
  const read = vi
    .spyOn(storage, 'listActiveAttachmentTransfers')
    .mockRejectedValueOnce(new Error('timed out'));
  signInNewUser();
  const { hydrate } = useAttachmentTransferStore.getState();
  await expect(hydrate()).rejects.toThrow('timed out');
  await hydrate();
  expect(read).toHaveBeenCalledTimes(2);
});

test('the copy of a sent file is moved only once the device has stored that it was sent', async () => {
  signInNewUser();
  await getLocalDb();
  vi.stubGlobal('fetch', async () => new Response(null));
  let releaseDatabase = () => {};
  void runWebDbOperation(() => new Promise<void>((resolve) => (releaseDatabase = resolve)));
  addSourceForTest('blob:plan', new Uint8Array(3000));
  const file = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const, localUri: 'blob:plan' };
  useAttachmentTransferStore.getState().startUpload({ ...file, transferId: 'a_0', conversationId: 'chat' });
  expect(await waitForTransfer('a_0')).toMatchObject({ status: 'completed' });
  await new Promise((resolve) => setTimeout(resolve));
  expect(findStoredFile(uploadSourceFile('a_0'))?.size).toBe(3000);
  releaseDatabase();
  const sentFile = finalAttachmentPath({ attachmentId, name: file.name });
  await vi.waitFor(() => expect(findStoredFile(sentFile)?.size).toBe(3000));
});
