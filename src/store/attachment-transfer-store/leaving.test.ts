import { expect, test, vi } from 'vitest';
import { addSourceForTest } from '@/platform/stored-files.node';
import { runWebDbOperation } from '@/storage/db-queues';
import { getLocalDb } from '@/storage/local-db';
import { signInSomebodyNew } from '@/storage/test-records';
import { hasUnsavedWork } from '../unsaved-work';
import { useAttachmentTransferStore } from '.';

test('the browser asks until the device knows its copy of a sent file', async () => {
  signInSomebodyNew();
  await getLocalDb();
  vi.stubGlobal('fetch', () => new Promise(() => {}));
  let letDeviceGoOn = () => {};
  void runWebDbOperation(() => new Promise<void>((resolve) => (letDeviceGoOn = resolve)));
  addSourceForTest('blob:plan', new Uint8Array(3000));
  const file = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const, localUri: 'blob:plan' };
  const { startUpload } = useAttachmentTransferStore.getState();
  startUpload({ ...file, transferId: 'a_0', conversationId: 'chat' });
  await new Promise((resolve) => setTimeout(resolve, 200)); // copied by now
  expect(hasUnsavedWork()).toBe(true);
  letDeviceGoOn();
  await vi.waitFor(() => expect(hasUnsavedWork()).toBe(false));
});
