import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { getLocalDb } from '@/storage/local-db';
import { advanceOwnReadMarks, readUnreadState } from '@/storage/messages';
import { signInNewUser } from '@/storage/test-fixtures';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { useMessageStore } from '..';
import {
  applyServerReadMark,
  isOwnReadEcho,
  loadUnreadState,
  noteOwnRead,
  ownReadMark,
} from './own-read-marks';
import { markConversationReadLocalFirst, markConversationReadProgressive } from './read';
import { countUnseenMessages } from './unread-counts';

test('the read marks of one account do not apply to the next', () => {
  setActiveAccountScope('anna');
  noteOwnRead('shared-chat', '20');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(true);
  expect(isOwnReadEcho('shared-chat', '21')).toBe(false);
  setActiveAccountScope('boris');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(false);
});

test('the highest read mark wins, whether it is in memory or was written by another tab', async () => {
  const ownId = signInNewUser();
  applyServerReadMark('chat', '9');
  expect((await loadUnreadState('chat', ownId)).readUpTo).toBe('9');
  await advanceOwnReadMarks([{ conversationId: 'chat', sequence: '10' }], { isSent: true });
  expect((await loadUnreadState('chat', ownId)).readUpTo).toBe('10');
  expect(ownReadMark('chat')).toBe(10n);
});

test('read marks that the server sends for all chats after a sign-in are stored without a re-render', async () => {
  const ownId = signInNewUser();
  let renders = 0;
  const stop = useMessageStore.subscribe(() => renders++);
  for (let chat = 0; chat < 1000; chat++) applyServerReadMark(`chat-${chat}`, '7');
  const getStoredMark = async (chat: number) => (await readUnreadState(`chat-${chat}`, ownId)).readUpTo;
  await expect.poll(() => getStoredMark(999)).toBe('7');
  expect(await getStoredMark(0)).toBe('7');
  expect(renders).toBe(0);
  stop();
});

test('the view of a chat is notified of read marks from elsewhere, but not of its own', async () => {
  signInNewUser();
  for (const chatId of ['chat', 'other']) await useMessageStore.getState().preloadConversation(chatId);
  const getReadElsewhere = () => useMessageStore.getState().byConversation.chat?.readElsewhere;
  markConversationReadProgressive('chat', '5', 4);
  applyServerReadMark('chat', '5');
  expect(getReadElsewhere()).toBeNull();
  applyServerReadMark('chat', '6');
  applyServerReadMark('other', '1');
  expect(getReadElsewhere()).toBe('6');
  markConversationReadLocalFirst('chat', '9'); // in the chat list, which may be displayed beside the chat
  expect(getReadElsewhere()).toBe('9');
});

test('once another device has read one topic, messages already seen in the next one here count as read, too', () => {
  signInNewUser();
  const rows = ['5', '4', '3', '2', '1'].map((sequence) => ({ sequence }) as MessageRow);
  useMessageStore.setState({
    byConversation: { chat: { rows, hasMoreOlder: false } as ConversationTimeline },
  });
  const { seed, markRead } = useBotThreadReadStore.getState();
  seed('chat', 0n);
  markRead('chat', new Set([3n, 4n]));
  const unseen = (unreadCount: number) => countUnseenMessages({ conversationId: 'chat', unreadCount });
  expect(unseen(5)).toBe(3);
  applyServerReadMark('chat', '1');
  expect([ownReadMark('chat'), unseen(4)]).toEqual([1n, 2]);
  applyServerReadMark('chat', '2');
  expect([ownReadMark('chat'), unseen(1)]).toEqual([4n, 1]);
});

test('messages seen in a topic do not become unread again when the chat is dropped from memory, or when they are deleted', () => {
  signInNewUser();
  const { seed, markRead } = useBotThreadReadStore.getState();
  seed('chat', 1n);
  markRead('chat', new Set([1n, 3n, 4n]));
  const unseen = (unreadCount: number) => countUnseenMessages({ conversationId: 'chat', unreadCount });
  expect(unseen(4)).toBe(2);
  const rows = [{ sequence: '4', isDeleted: true }, { sequence: '3' }] as MessageRow[];
  useMessageStore.setState({ byConversation: { chat: { rows } as ConversationTimeline } });
  expect(unseen(3)).toBe(2); // the server no longer counts the deleted one
});

test('a read mark reaches the server even if the device is full', async () => {
  signInNewUser();
  const db = await getLocalDb();
  await db.exec(`CREATE TRIGGER full BEFORE INSERT ON own_read_marks
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  const sendRequest = vi.fn(async (_address: string, _options: RequestInit) => Response.json({}));
  vi.stubGlobal('fetch', sendRequest);
  markConversationReadProgressive('chat', '5', 0);
  const listReadRequests = () => sendRequest.mock.calls.filter(([address]) => address.endsWith('/chat/read'));
  await expect.poll(listReadRequests).toMatchObject([[expect.anything(), { body: '{"sequence":"5"}' }]]);
});
