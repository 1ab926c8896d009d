import { beforeEach, expect, test } from 'vitest';
import { setDecoyMode } from '@/core/current-account';
import { newKdf } from '@/crypto/password-keys';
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

async function saveFileMessage(lastDigit: number, conversationId: string) {
  const record = message(lastDigit, { conversationId });
  await upsertMessages([record]);
  await upsertMessageView({
    messageId: record.messageId,
    conversationId,
    renderText: `{"attachmentId":"${ID_PREFIX}${lastDigit}","kind":"file"}`,
    decodeStatus: 'decoded',
    decodedAt: '',
  });
}

test.each([
  ['a hidden chat', 'hidden'],
  ['the comments of a hidden channel', 'comments'],
  ['a deleted message', null],
])('documents from %s are not offered until the hidden chats are revealed', async (_source, chatId) => {
  await upsertMessages([message(9, { conversationId: 'hidden', discussionConversationId: 'comments' })]);
  if (chatId) await saveFileMessage(1, chatId);
  await saveFileMessage(3, 'visible');
  useConversationListStore.setState({ secretIds: new Set(['hidden']) });
  expect(await listNames()).toEqual(['архив.zip']);
  useHiddenChatsStore.setState({ revealed: true });
  expect(await listNames()).toEqual(['архив.zip', 'список.pdf']);
});

test('after the last hidden chat has been deleted, its documents are not offered either', async () => {
  useHiddenChatsStore.setState({ verifier: { kdf: newKdf(), hash: '' } });
  await saveFileMessage(3, 'visible');
  expect(await listNames()).toEqual(['архив.zip']);
});
