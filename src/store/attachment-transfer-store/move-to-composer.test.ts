import { expect, test, vi } from 'vitest';
import { addSourceForTest, openSource } from '@/platform/stored-files.node';
import { signInNewUser } from '@/storage/test-fixtures';
import { moveUploadToComposer, useAttachmentTransferStore } from '.';

const createSession = vi.hoisted(() => vi.fn());
vi.mock('@/api/attachments-api', () => ({ createAttachmentSession: createSession }));

test('a file that is being moved back to the composer is kept when its upload is dismissed', async () => {
  signInNewUser();
  let endRequest = (_error: Error) => {};
  createSession.mockReturnValue(new Promise((_, reject) => (endRequest = reject)));
  addSourceForTest('blob:plan', new Uint8Array(3000));
  const file = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const, localUri: 'blob:plan' };
  const { startUpload, dismissTransfer } = useAttachmentTransferStore.getState();
  startUpload({ ...file, transferId: 'a_0', conversationId: 'chat' });
  await vi.waitFor(() => expect(createSession).toHaveBeenCalled());

  const moving = moveUploadToComposer('a_0', async () => undefined);
  await dismissTransfer('a_0');
  endRequest(new Error('cancelled'));
  const movedFile = await openSource((await moving) ?? '');
  expect(movedFile?.size()).toBe(3000);
});
