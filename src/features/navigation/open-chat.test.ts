import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import { commitInboxBaseline } from '@/messaging/inbox-state';
import { upsertLocalConversation } from '@/storage/conversations';
import { getAccountDb } from '@/storage/local-db';
import { chat } from '@/storage/test-fixtures';
import type { LocalConversationRecord } from '@/storage/types';
import { useAppAlertStore } from '@/store/alert-store';
import { useAppLockStore } from '@/store/app-lock-store';
import { useAuthStore } from '@/store/auth-store';
import { useConversationListStore } from '@/store/conversation-list-store';
import { useWidePaneStore } from '@/store/layout-store';
import { useMessageStore } from '@/store/message-store';
import { noteOwnRead } from '@/store/message-store/reading/own-read-marks';
import { useSpacesStore } from '@/store/spaces-store';
import { resolveDirectConversationId } from './direct-chats';
import {
  cancelChatOpening,
  getPreparedConversationOpenDetail,
  openChatScreen,
  openOrDraftDirectChat,
  prepareConversationOpenDetail,
} from './open-chat';

const router = vi.hoisted(() => ({ navigate: vi.fn(), replace: vi.fn() }));
vi.mock('expo-router', () => ({ router }));

const direct = (conversationId: string, changes: Partial<LocalConversationRecord>) =>
  ({
    conversationId,
    type: 'direct',
    participantId: 'someone',
    spaceId: null,
    unreadCount: 0,
    ...changes,
  }) as never;

/** A minute later in each test, so that no tap counts as the second tap of a previous test. */
let now = Date.now();

beforeAll(() => setActiveAccountScope('me'));
beforeEach(() => {
  useConversationListStore.setState({
    conversations: [
      direct('elsewhere', { participantId: 'person', spaceId: 'space-2' }),
      direct('bot-old', { participantId: 'bot', participantIsBot: true, spaceId: 's1', lastMessageAt: '1' }),
      direct('bot-new', { participantId: 'bot', participantIsBot: true, spaceId: 's2', lastMessageAt: '2' }),
    ],
  });
  now += 60_000;
  vi.useFakeTimers({ now });
  router.navigate.mockClear();
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a double tap opens a chat once, a later tap opens it again', async () => {
  await Promise.all([openChatScreen('a', { messageId: 'm1' }), openChatScreen('a')]);
  vi.advanceTimersByTime(700);
  await openChatScreen('b');
  expect(router.navigate.mock.calls.map(([route]) => route)).toMatchObject([
    { pathname: '/chats/[chatId]', params: { chatId: 'a', messageId: 'm1' } },
  ]);
  vi.advanceTimersByTime(200);
  await openChatScreen('b');
  expect(router.navigate).toHaveBeenCalledTimes(2);
});

test('if several chats are tapped before one has opened, the last one opens', async () => {
  vi.useRealTimers(); // the first one is created by the server
  const created = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => created.promise);
  const taps = [
    openOrDraftDirectChat('person'),
    openChatScreen('a'),
    openChatScreen(async () => 'comments'),
    openChatScreen('b', { messageId: 'm1' }),
    openChatScreen('b', { messageId: 'm2' }),
    openChatScreen('b'),
  ];
  created.resolve(Response.json({ conversation: { id: 'new', type: 'direct' } }));
  await Promise.all(taps);
  expect(router.navigate.mock.calls.map(([route]) => route.params)).toMatchObject([
    { chatId: 'b', messageId: 'm2' },
  ]);
});

test('a chat that loads late does not replace anything selected beside the list since', async () => {
  const { select, openJoinPreview, openPage, clear, setListFolder } = useWidePaneStore.getState();
  const choices = [
    () => select('b'),
    () => select('b', 'm1'),
    clear,
    () => openJoinPreview({ chatId: 'open-group' }),
    () => openPage('privacy'),
    () => setListFolder('archived'),
  ];
  for (const choose of choices) {
    const opening = openChatScreen('a');
    choose();
    await opening;
    expect(router.navigate).not.toHaveBeenCalled();
  }
});

test('a notification opens its chat after the current one closes on its own, but not after another is selected', async () => {
  const { select, clear } = useWidePaneStore.getState();
  select('hidden');
  const opening = openChatScreen('a', { fromPush: true });
  clear();
  cancelChatOpening();
  await opening;
  expect(router.navigate).toHaveBeenCalledOnce();
  vi.advanceTimersByTime(1000);
  const supersededOpening = openChatScreen('b', { fromPush: true });
  select('c');
  await supersededOpening;
  expect(router.navigate).toHaveBeenCalledOnce();
});

test('a chat still being created on the server does not open after the user has gone elsewhere', async () => {
  vi.useRealTimers();
  const created = Promise.withResolvers<Response>();
  vi.stubGlobal('fetch', () => created.promise);
  const opening = openOrDraftDirectChat('person');
  cancelChatOpening();
  created.resolve(Response.json({ conversation: { id: 'new', type: 'direct' } }));
  await opening;
  expect(router.navigate).not.toHaveBeenCalled();
  await openChatScreen('a');
  expect(router.navigate).toHaveBeenCalledOnce();
});

test('a failed attempt to open a chat does not block later taps', async () => {
  const failToCreate = () => Promise.reject(new TypeError('Network request failed'));
  await expect(openChatScreen(failToCreate)).rejects.toThrow();
  const supersededOpening = openChatScreen('a');
  useWidePaneStore.getState().select('beside');
  await supersededOpening;
  await openChatScreen('b');
  expect(router.navigate.mock.calls.map(([route]) => route.params.chatId)).toEqual(['b']);
});

test('after leaving a chat, another one can be opened immediately', async () => {
  const { setActiveConversation } = useMessageStore.getState();
  await openChatScreen('a');
  await openChatScreen('b'); // before the first one has opened
  setActiveConversation('a');
  await openChatScreen('b');
  expect(router.navigate).toHaveBeenCalledTimes(1);
  setActiveConversation(null);
  await openChatScreen('b');
  expect(router.navigate).toHaveBeenCalledTimes(2);
});

test('opening a chat from the feed does not switch the space of the chat list', async () => {
  const activeSpace = () => useSpacesStore.getState().activeSpaceId;
  const spaceBeforeOpening = activeSpace();
  await openOrDraftDirectChat('bot', null, { from: 'feed' });
  expect(activeSpace()).toBe(spaceBeforeOpening);
  vi.advanceTimersByTime(1000);
  await openOrDraftDirectChat('bot');
  expect(activeSpace()).toBe('s2');
});

test('behind the decoy PIN no real chat opens, whatever is tapped', async () => {
  useAppLockStore.getState().enterDecoyMode();
  await openChatScreen('a', { fromPush: true });
  vi.advanceTimersByTime(1000);
  await openChatScreen('decoy-1');
  useAppLockStore.getState().unlock();
  expect(router.navigate.mock.calls.map(([route]) => route.params.chatId)).toEqual(['decoy-1']);
});

test('reopening a chat does not start with the details from the last visit', async () => {
  vi.useRealTimers();
  await upsertLocalConversation(chat({ type: 'direct' }));
  await prepareConversationOpenDetail('chat');
  expect(getPreparedConversationOpenDetail('chat')).toMatchObject({ type: 'direct' });
  const preparing = prepareConversationOpenDetail('chat');
  expect(getPreparedConversationOpenDetail('chat')).toBeNull();
  await preparing;
});

test('a bot has one chat for all spaces, also in the archive', async () => {
  await openOrDraftDirectChat('bot');
  expect(router.navigate.mock.lastCall![0].params).toEqual({ chatId: 'bot-new' });
  vi.useRealTimers();
  const archived = { conversationId: 'bot-archived', participantId: 'old-bot', participantIsBot: true };
  await upsertLocalConversation(chat({ ...archived, type: 'direct', spaceId: 's1', archived: true }));
  expect(await resolveDirectConversationId('old-bot')).toBe('bot-archived');
});

test('if the device cannot be read, the chat returned by the server opens', async () => {
  vi.useRealTimers();
  vi.spyOn(await getAccountDb(), 'getAll').mockRejectedValueOnce(new Error('disk I/O error'));
  vi.stubGlobal('fetch', async () => Response.json({ conversation: { id: 'new', type: 'direct' } }));
  await openOrDraftDirectChat('person');
  expect(router.navigate.mock.lastCall![0].params).toEqual({ chatId: 'new' });
});

test('a person is messaged in the current space, and a refusal is explained', async () => {
  const body = JSON.stringify({ message: 'PARENTAL_SPACE_RESTRICTED' });
  const fetchMock = vi.fn(async () => new Response(body, { status: 403 }));
  vi.stubGlobal('fetch', fetchMock);
  await openOrDraftDirectChat('person');
  expect(fetchMock).toHaveBeenCalledOnce();
  expect(useAppAlertStore.getState().queue.at(-1)).toMatchObject({
    title: 'Ограничение родительского контроля',
    message: 'В этом пространстве переписка недоступна.',
  });
  expect(router.navigate).not.toHaveBeenCalled();
});

test('a notification jumps to its message only in a chat with topics or without unread messages', async () => {
  const openFromPush = async (unreadAnchorSequence: string | null, unreadAnchorPending = false) => {
    const timeline = { rows: [{ messageId: 'm1' }], unreadAnchorSequence, unreadAnchorPending } as never;
    useMessageStore.setState({ byConversation: { a: timeline } });
    await openChatScreen('a', { messageId: 'm1', fromPush: true });
    vi.advanceTimersByTime(1000);
    return router.navigate.mock.lastCall![0].params.messageId;
  };
  expect(await openFromPush(null)).toBe('m1');
  expect(await openFromPush(null, true)).toBeUndefined();
  expect(await openFromPush('7')).toBeUndefined();
  useConversationListStore.setState({ conversations: [chat({ conversationId: 'a', topicsMode: 'list' })] });
  expect(await openFromPush('7')).toBe('m1');
});

test('a notification for a message that has not arrived yet waits briefly for the sync', async () => {
  await commitInboxBaseline('1');
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  vi.stubGlobal('fetch', () => new Promise(() => {})); // a server that does not respond
  const opening = openChatScreen('elsewhere', { messageId: 'm1', fromPush: true });
  await vi.advanceTimersByTimeAsync(1100);
  expect(router.navigate).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(200);
  await opening;
  expect(router.navigate.mock.calls[0]![0].params).toEqual({
    chatId: 'elsewhere',
    fromPush: '1',
    atUnread: '1',
  });
});

test('an empty chat lower in the stack is still known to be empty when it comes back', async () => {
  vi.useRealTimers();
  useAuthStore.setState({ status: 'authenticated', user: { id: 'me' } as never });
  vi.stubGlobal('fetch', async () => Response.json({ messages: [], cursors: [], hasMore: false }));
  await upsertLocalConversation(chat());
  await useMessageStore.getState().openConversation({ conversationId: 'chat' });
  await openChatScreen('chat');
  expect(router.navigate).toHaveBeenCalledOnce();
  expect(useMessageStore.getState().byConversation.chat?.hasMoreOlder).toBe(false);
});

test('a link to the chat in front leaves its messages unchanged', async () => {
  const rows = [{ messageId: 'm1', sequence: '7', senderId: 'person', isOwn: false, isDeleted: false }];
  const a = { rows, isLoadingInitial: false, unreadAnchorSequence: '7' } as never;
  noteOwnRead('a', '7');
  useConversationListStore.setState({ conversations: [direct('a', {})] });
  useMessageStore.setState({ byConversation: { a }, activeConversationId: 'a' });
  await openChatScreen('a');
  expect(useMessageStore.getState().byConversation.a).toBe(a);
});
