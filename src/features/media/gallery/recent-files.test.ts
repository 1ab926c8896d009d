import { beforeEach, expect, test } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { openStoredFile } from '@/platform/stored-files';
import { type AttachmentTransfer, upsertAttachmentTransfer } from '@/storage/attachment-transfers';
import { upsertMessages, upsertMessageView } from '@/storage/messages';
import { message, signInNewUser } from '@/storage/test-fixtures';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useHiddenChatsStore } from '@/store/hidden-chats-store';
import { loadRecentFiles, stageRecentFile } from './recent-files';

const TRANSFER = {
  conversationId: '',
  mime: '',
  kind: 'file',
  status: 'completed',
  completedBytes: 0,
  createdAt: '',
  updatedAt: '',
  attachmentId: null,
  localUri: null,
  keyB64: null,
  width: null,
  height: null,
  totalBytes: null,
  plainSize: null,
  errorMessage: null,
} as const;
const ID_PREFIX = '0b5d1f4e-1111-4222-8333-44445555666';

async function addFile(lastDigit: number, name: string, direction: AttachmentTransfer['direction']) {
  const file = await openStoredFile(`attachments/${ID_PREFIX}${lastDigit}-${name}`);
  await file.write(0, Uint8Array.of(1, 2, 3));
  await file.close();
  await upsertAttachmentTransfer({ ...TRANSFER, id: `${ID_PREFIX}${lastDigit}`, direction, name });
}

const listNames = async () => (await loadRecentFiles()).map(({ name }) => name).sort();

beforeEach(async () => {
  setDecoyMode(false);
  signInNewUser();
  await addFile(1, 'список.pdf', 'download');
  await addFile(2, 'озеро.jpg', 'download');
  await addFile(3, 'архив.zip', 'download');
  await addFile(4, 'отправлено.pdf', 'upload');
});

test('only downloaded documents are offered, under their original names', async () => {
  expect(await listNames()).toEqual(['архив.zip', 'список.pdf']);
  const file = (await loadRecentFiles()).find(({ name }) => name === 'список.pdf')!;
  expect(await stageRecentFile(file)).toMatchObject({ name: 'список.pdf', mime: 'application/pdf' });
});

test('downloaded documents are not offered to other accounts, nor behind the decoy PIN', async () => {
  setDecoyMode(true);
  expect(await listNames()).toEqual([]);
  setDecoyMode(false);
  signInNewUser();
  expect(await listNames()).toEqual([]);
});

test('documents from a hidden chat are only offered while the hidden chats are revealed', async () => {
  const record = message(1);
  const { messageId, conversationId } = record;
  await upsertMessages([record]);
  await upsertMessageView({
    messageId,
    conversationId,
    renderText: `{"attachmentId":"${ID_PREFIX}1"}`,
    decodeStatus: 'decoded',
    decodedAt: '',
  });
  useConversationListStore.setState({ secretIds: new Set([conversationId]) });
  expect(await listNames()).toEqual(['архив.zip']);
  useHiddenChatsStore.setState({ revealed: true });
  expect(await listNames()).toEqual(['архив.zip', 'список.pdf']);
});
