import { expect, test, vi } from 'vitest';
import { uploadSourceFile } from '@/messaging/attachments/cache';
import { addSourceForTest, findStoredFile } from '@/platform/stored-files.node';
import { runWebDbOperation } from '@/storage/db-queues';
import { getLocalDb } from '@/storage/local-db';
import { signInNewUser } from '@/storage/test-fixtures';
import { hasUnsavedWork } from '../unsaved-work';
import { useAttachmentTransferStore } from '.';

test('the browser warns before leaving until the device has its own copy of a sent file', async () => {
  signInNewUser();
  await getLocalDb();
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  let releaseDatabase = () => {};
  void runWebDbOperation(() => new Promise<void>((resolve) => (releaseDatabase = resolve)));
  addSourceForTest('blob:plan', new Uint8Array(3000));
  const file = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const, localUri: 'blob:plan' };
  const { startUpload } = useAttachmentTransferStore.getState();
  startUpload({ ...file, transferId: 'a_0', conversationId: 'chat' });
  await vi.waitFor(() => expect(findStoredFile(uploadSourceFile('a_0'))?.size).toBe(3000));
  expect(hasUnsavedWork()).toBe(true);
  releaseDatabase();
  await vi.waitFor(() => expect(hasUnsavedWork()).toBe(false));
});
