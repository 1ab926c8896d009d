import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { setDecoyMode, setOwnUserId } from '@/core/current-account';
import { commitInboxBaseline } from '@/messaging/inbox-state';
import { notifyInboxApplied } from '@/messaging/inbox-sync';
import { queueMessageDelete } from '@/messaging/pending-operations';
import type { ConversationContext, ConversationTimeline } from '@/model/types/timeline';
import { setOnlineForTest } from '@/platform/network.node';
import { drawer, showNotification } from '@/platform/notifications.node';
import { AUTH_IN_DECOY_MODE, apiClient } from '@/session/api-client';
import { emitChannelEvent } from '@/session/server-events';
import { changeLocalConversation, upsertLocalConversation } from '@/storage/conversations';
import {
  advanceOwnReadMarks,
  deleteMessagesForConversation,
  listAllUnsentPendingOutgoing,
  upsertMessages,
  upsertPendingOutgoing,
} from '@/storage/messages';
import { chat, message, signInNewUser, unsent } from '@/storage/test-fixtures';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { chatRemovals } from '@/store/conversation-list-store/removed-chats';
import { useMessageStore } from '.';

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  signInNewUser();
  useAuthStore.setState({ status: 'authenticated' });
});
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('a pending deletion is sent as soon as the network is back', async () => {
  const remove = vi.spyOn(apiClient, 'delete').mockResolvedValue(undefined as never);
  setOnlineForTest(false);
  await queueMessageDelete('chat', 'message');
  setOnlineForTest(true);
  // Waits without advancing the timers.
  for (let turn = 0; turn < 100 && remove.mock.calls.length === 0; turn++) {
    await new Promise((resolve) => setImmediate(resolve));
  }
  expect(remove).toHaveBeenCalledExactlyOnceWith('/conversations/chat/messages/message', AUTH_IN_DECOY_MODE);
});

test('unsent messages and notifications of a group are removed when the user is no longer in it', async () => {
  const unsentIds = async () =>
    (await listAllUnsentPendingOutgoing()).map((record) => record.clientMessageId);
  await upsertPendingOutgoing(unsent('1', { conversationId: 'left' }));
  await upsertPendingOutgoing(unsent('2', { conversationId: 'chat' }));
  for (const conversationId of ['left', 'chat']) {
    await showNotification({ title: 'Анна', body: 'Привет', data: { conversationId } });
  }
  notifyInboxApplied(['left', 'chat'], ['left']);
  vi.useRealTimers();
  await vi.waitFor(async () => expect(await unsentIds()).toEqual(['2']));
  expect([...drawer.values()].map(({ data }) => data?.conversationId)).toEqual(['chat']);
});

test('after a restart the list knows which chats have unsent messages, except behind the decoy PIN', async () => {
  vi.useRealTimers();
  onTestFinished(() => setDecoyMode(false));
  const sequences = Array.from({ length: 60 }, (_, index) => index + 1);
  await upsertMessages(sequences.map((sequence) => message(sequence)));
  await upsertLocalConversation(chat({ lastMessageSequence: '60', unreadCount: 40 }));
  await advanceOwnReadMarks([{ conversationId: 'chat', sequence: '20' }], { isSent: true });
  await upsertPendingOutgoing(unsent('1'));
  const { loadLocalFirst } = useConversationListStore.getState();
  const newest = () => useMessageStore.getState().byConversation.chat?.rows[0]?.sendStatus;
  await loadLocalFirst();
  await vi.waitFor(() => expect(newest()).toBe('pending'));

  const { setActiveConversation } = useMessageStore.getState();
  for (const id of ['chat', ...'123456789']) setActiveConversation(id); // the first ones are evicted
  expect(newest()).toBe('pending');
  await useMessageStore.getState().preloadConversation('chat');
  // The chat still opens at its first unread message.
  expect(useMessageStore.getState().byConversation.chat?.unreadAnchorSequence).toBe('21');

  setDecoyMode(true);
  await useConversationListStore.getState().loadLocalFirst();
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(newest()).toBeUndefined();
});

test('the notifications of a chat are removed when its space is hidden on this device', async () => {
  drawer.clear();
  await showNotification({ title: 'Анна', body: 'Привет', data: { conversationId: 'hidden' } });
  chatRemovals.emit('chats', new Set(['hidden']));
  vi.useRealTimers();
  await vi.waitFor(() => expect(drawer.size).toBe(0));
});

test('the notifications of a chat are removed when it is hidden, even if the whole list is read again', async () => {
  vi.useRealTimers();
  drawer.clear();
  await upsertLocalConversation(chat({}));
  const { refreshFromLocal } = useConversationListStore.getState();
  await refreshFromLocal();
  await showNotification({ title: 'Анна', body: 'Привет', data: { conversationId: 'chat' } });
  await changeLocalConversation('chat', { secret: true });
  await refreshFromLocal();
  await vi.waitFor(() => expect(drawer.size).toBe(0));
});

test('the notifications of a chat are removed when either side clears it', async () => {
  drawer.clear();
  await showNotification({ title: 'Анна', body: 'Привет', data: { conversationId: 'chat' } });
  await deleteMessagesForConversation('chat');
  vi.useRealTimers();
  await vi.waitFor(() => expect(drawer.size).toBe(0));
});

test('the badge is refreshed when a chat with unread messages is muted', async () => {
  const get = vi.spyOn(apiClient, 'get').mockResolvedValue({ badgeCount: 0 });
  const countBadgeRequests = async () => {
    await vi.advanceTimersByTimeAsync(10_000);
    return get.mock.calls.splice(0).filter(([path]) => path === '/me/unread-counts').length;
  };
  const list = (fields: object) => useConversationListStore.setState({ conversations: [chat(fields)] });
  list({ unreadCount: 3 });
  expect(await countBadgeRequests()).toBe(0); // the start itself requests it
  useConversationListStore.setState({ isComplete: true });
  list({ unreadCount: 3, title: 'Дача' });
  expect(await countBadgeRequests()).toBe(0);
  list({ unreadCount: 3, muted: true });
  expect(await countBadgeRequests()).toBe(1);
});

test.each([
  ['after the sync', false],
  ['even if the sync hangs', true],
])('an open chat that no one is looking at updates %s', async (_, hangs) => {
  if (!hangs) vi.useRealTimers();
  setOwnUserId('me');
  await commitInboxBaseline('1');
  const requestedPaths: string[] = [];
  vi.spyOn(apiClient, 'get').mockImplementation(async (path) => {
    requestedPaths.push(path.split('?')[0]!);
    if (hangs && path.startsWith('/inbox/delta')) await new Promise(() => {});
    return { revision: '1', hasMore: false, conversations: [], messages: [] };
  });
  const context = { conversationId: 'chat', conversationType: 'group' } as ConversationContext;
  const timeline = {
    rows: [],
    isLoadingInitial: false,
  } as Partial<ConversationTimeline> as ConversationTimeline;
  useMessageStore.setState({ activeConversationMeta: context, byConversation: { chat: timeline } });
  vi.stubGlobal('document', { hasFocus: () => false });
  emitChannelEvent('connected', undefined);
  if (hangs) await vi.advanceTimersByTimeAsync(3000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(requestedPaths).toContain('/conversations/chat/messages'));
  vi.unstubAllGlobals();
  expect(requestedPaths.indexOf('/inbox/delta')).toBeLessThan(
    requestedPaths.indexOf('/conversations/chat/messages'),
  );
  expect(requestedPaths).toContain('/inbox/delta');
});
