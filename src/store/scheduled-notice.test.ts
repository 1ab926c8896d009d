import { beforeEach, expect, test, vi } from 'vitest';
import { notifyNewMessage } from '@/session/notifications';
import { writeViews } from '@/storage/messages';
import { signInNewUser } from '@/storage/test-fixtures';
import type { LocalConversationRecord } from '@/storage/types';
import { useConversationListStore } from './conversation-list-store';
import { useMessageStore } from './message-store';
import { notifyScheduledSentInApp } from './scheduled-notice';

vi.mock('@/platform/app-state', async (importOriginal) => ({
  ...(await importOriginal<typeof import('@/platform/app-state')>()),
  getAppState: () => 'active',
}));
vi.mock('@/session/notifications', async (importOriginal) => ({
  ...(await importOriginal<typeof import('@/session/notifications')>()),
  notifyNewMessage: vi.fn(),
  hasPresentedNotificationForMessage: async () => false,
}));

const SENT = { conversationId: 'chat', scheduledMessageId: 'a', messageId: 'posted' };
const showInChatList = (chat: Partial<LocalConversationRecord>) =>
  useConversationListStore.setState({
    conversations: [{ conversationId: 'chat', ...chat } as LocalConversationRecord],
  });

beforeEach(() => {
  vi.mocked(notifyNewMessage).mockClear();
  signInNewUser();
});

test.each([
  [{ type: 'group', decryptedTitle: 'Поход' }, 'Отложенное сообщение в «Поход»'],
  [{ type: 'direct', participantDisplayName: 'Марина' }, 'Отложенное сообщение для Марина'],
  [{ type: 'direct' }, 'Отложенное сообщение отправлено'],
] as const)('%j: the notice to the author names the chat, if its name is known', async (chat, title) => {
  showInChatList(chat);
  await notifyScheduledSentInApp(SENT, 'Пора!');
  expect(notifyNewMessage).toHaveBeenCalledWith(expect.objectContaining({ title, body: 'Пора!' }));
});

test('a text that is not in a list comes from the message, which may arrive later', async () => {
  const notice = notifyScheduledSentInApp(SENT, undefined);
  await writeViews([
    {
      messageId: 'posted',
      conversationId: 'chat',
      renderText: 'Пора!',
      decodeStatus: 'decoded',
      decodedAt: '',
    },
  ]);
  await notice;
  expect(notifyNewMessage).toHaveBeenCalledWith(expect.objectContaining({ body: 'Пора!' }));
});

test('there is no notice for the open chat or a hidden one', async () => {
  useMessageStore.setState({ activeConversationId: 'chat' });
  await notifyScheduledSentInApp(SENT, 'Пора!');
  useMessageStore.setState({ activeConversationId: null });
  useConversationListStore.setState({ secretIds: new Set(['chat']) });
  await notifyScheduledSentInApp(SENT, 'Пора!');
  expect(notifyNewMessage).not.toHaveBeenCalled();
});
