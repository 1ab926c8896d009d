import { expect, test, vi } from 'vitest';
import { contextOfDetail } from '@/messaging/chat-context';
import { closedTabChannel } from '@/platform/closed-tabs';
import { addSourceForTest, listStoredFiles } from '@/platform/stored-files.node';
import { listActiveAttachmentTransfers } from '@/storage/attachment-transfers';
import { upsertLocalConversation } from '@/storage/conversations';
import { getLocalDb } from '@/storage/local-db';
import {
  listAllUnsentPendingOutgoing,
  upsertMessages,
  upsertPendingOutgoing,
  writeViews,
} from '@/storage/messages';
import { chat, message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAttachmentTransferStore } from '@/store/attachment-transfer-store';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useMessageStore } from '..';
import { viewOf } from '../decode';
import { resumeWorkOfClosedTabs } from './other-tabs';

vi.mock('@/platform/cross-tab-channel', () => import('../../../../tests/helpers/cross-tab-channel-mock'));
vi.stubGlobal('fetch', () => Promise.reject(new TypeError('no network')));

test('a message whose upload was never recorded reports that its file is missing', async () => {
  signInNewUser();
  await getLocalDb();
  const file = { localUri: 'blob:gone', name: 'план.txt', mime: 'text/plain', kind: 'file' } as const;
  const attachments = [{ ...file, width: null, height: null }];
  await upsertPendingOutgoing(unsent('1', { attachments, attachmentTransferIds: ['1_0'] }));
  await resumeWorkOfClosedTabs();
  await vi.waitFor(async () =>
    expect(await listAllUnsentPendingOutgoing()).toMatchObject([
      { sendStatus: 'failed', lastErrorMessage: 'Не удалось загрузить файл' },
    ]),
  );
});

test('the file of a message that was discarded right before the app closed is deleted', async () => {
  signInNewUser();
  await getLocalDb();
  addSourceForTest('blob:plan', new Uint8Array(9));
  const file = { name: 'план.txt', mime: 'text/plain', kind: 'file' as const, localUri: 'blob:plan' };
  const { startUpload } = useAttachmentTransferStore.getState();
  startUpload({ ...file, transferId: 'discarded_0', conversationId: 'chat' });
  await vi.waitFor(() => expect(listStoredFiles('uploads')).toHaveLength(1));
  await resumeWorkOfClosedTabs();
  await vi.waitFor(async () =>
    expect([...listStoredFiles('uploads'), ...(await listActiveAttachmentTransfers())]).toEqual([]),
  );
});

test('the last writes of a tab that closed without notice appear in the others', async () => {
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
  const text = message(1, { senderId: 'boris' });
  await upsertLocalConversation(chat({ title: 'Хор' }));
  await upsertMessages([text]);
  await writeViews([viewOf(text, { renderText: 'раз', decodeStatus: 'decoded' })]);
  const context = contextOfDetail({ id: 'chat', type: 'direct' });
  const { setActiveConversation, openConversation } = useMessageStore.getState();
  setActiveConversation('chat', context);
  await openConversation(context, { localOnly: true, atEnd: true });
  await useConversationListStore.getState().refreshFromLocal();
  const getRows = () => [
    useConversationListStore.getState().conversations[0]?.title,
    useMessageStore.getState().byConversation.chat?.rows[0]?.renderText,
  ];
  expect(getRows()).toEqual(['Хор', 'раз']);

  const db = await getLocalDb();
  await db.run("UPDATE local_conversations SET title = 'Оркестр'");
  await db.run("UPDATE local_message_views SET renderText = 'два'");
  closedTabChannel.send(null);
  await vi.waitFor(() => expect(getRows()).toEqual(['Оркестр', 'два']));
});

test('the list stops showing a message as being sent after another tab has recalled it', async () => {
  signInNewUser();
  await upsertLocalConversation(chat());
  await upsertPendingOutgoing(unsent('1'));
  await useMessageStore.getState().preloadConversation('chat');
  const countRows = () => useMessageStore.getState().byConversation.chat?.rows.length;
  expect(countRows()).toBe(1);
  await (await getLocalDb()).run('DELETE FROM pending_outgoing_messages');
  closedTabChannel.send(null);
  await vi.waitFor(() => expect(countRows()).toBe(0));
});
