import { expect, test, vi } from 'vitest';
import { setActiveAccountScope } from '@/core/account-scope';
import type { ConversationTimeline, MessageRow } from '@/model/types/timeline';
import { getLocalDb } from '@/storage/local-db';
import { raiseOwnReadMarks, readUnreadState } from '@/storage/messages';
import { signInSomebodyNew } from '@/storage/test-records';
import { useBotThreadReadStore } from '@/store/thread-read-store';
import { useMessageStore } from '..';
import { isOwnReadEcho, learnOwnRead, noteOwnRead, ownReadMark, readUnread } from './own-marks';
import { markConversationReadLocalFirst, markConversationReadProgressive } from './read';
import { unseenIn } from './unread-counts';

test('what one account has read is still to be told for the next one', () => {
  setActiveAccountScope('anna');
  noteOwnRead('shared-chat', '20');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(true);
  expect(isOwnReadEcho('shared-chat', '21')).toBe(false);
  setActiveAccountScope('boris');
  expect(isOwnReadEcho('shared-chat', '20')).toBe(false);
});

test('the highest mark counts, whether the device has it already or only another tab has written it', async () => {
  const ownId = signInSomebodyNew();
  learnOwnRead('chat', '9');
  expect((await readUnread('chat', ownId)).readUpTo).toBe('9');
  await raiseOwnReadMarks([{ conversationId: 'chat', sequence: '10' }], { isTold: true });
  expect((await readUnread('chat', ownId)).readUpTo).toBe('10');
  expect(ownReadMark('chat')).toBe(10n);
});

test('what the server tells of all chats after a sign-in is kept, and draws nothing', async () => {
  const ownId = signInSomebodyNew();
  let drawings = 0;
  const stop = useMessageStore.subscribe(() => drawings++);
  for (let chat = 0; chat < 1000; chat++) learnOwnRead(`chat-${chat}`, '7');
  const kept = async (chat: number) => (await readUnreadState(`chat-${chat}`, ownId)).readUpTo;
  await expect.poll(() => kept(999)).toBe('7');
  expect(await kept(0)).toBe('7');
  expect(drawings).toBe(0);
  stop();
});

test('the view of a chat hears how far it was read elsewhere, and not what it has told itself', async () => {
  signInSomebodyNew();
  for (const chatId of ['chat', 'other']) await useMessageStore.getState().preloadConversation(chatId);
  const heard = () => useMessageStore.getState().byConversation.chat?.readElsewhere;
  markConversationReadProgressive('chat', '5', 4);
  learnOwnRead('chat', '5');
  expect(heard()).toBeNull();
  learnOwnRead('chat', '6');
  learnOwnRead('other', '1');
  expect(heard()).toBe('6');
  markConversationReadLocalFirst('chat', '9'); // in the list of chats, which may stand beside it
  expect(heard()).toBe('9');
});

test('once another device has read one topic, what was seen in the next one here is read, too', () => {
  signInSomebodyNew();
  const rows = ['5', '4', '3', '2', '1'].map((sequence) => ({ sequence }) as MessageRow);
  useMessageStore.setState({
    byConversation: { chat: { rows, hasMoreOlder: false } as ConversationTimeline },
  });
  const { seed, markRead } = useBotThreadReadStore.getState();
  seed('chat', 0n);
  markRead('chat', new Set([3n, 4n]));
  const unseen = (unreadCount: number) => unseenIn({ conversationId: 'chat', unreadCount });
  expect(unseen(5)).toBe(3);
  learnOwnRead('chat', '1');
  expect([ownReadMark('chat'), unseen(4)]).toEqual([1n, 2]);
  learnOwnRead('chat', '2');
  expect([ownReadMark('chat'), unseen(1)]).toEqual([4n, 1]);
});

test('what was seen in a topic does not wait again when the messages of its chat leave the memory, or are deleted', () => {
  signInSomebodyNew();
  const { seed, markRead } = useBotThreadReadStore.getState();
  seed('chat', 1n);
  markRead('chat', new Set([1n, 3n, 4n]));
  const unseen = (unreadCount: number) => unseenIn({ conversationId: 'chat', unreadCount });
  expect(unseen(4)).toBe(2);
  const rows = [{ sequence: '4', isDeleted: true }, { sequence: '3' }] as MessageRow[];
  useMessageStore.setState({ byConversation: { chat: { rows } as ConversationTimeline } });
  expect(unseen(3)).toBe(2); // the server no longer counts the deleted one
});

test('the server hears of what was read although the device is full', async () => {
  signInSomebodyNew();
  const db = await getLocalDb();
  await db.exec(`CREATE TRIGGER full BEFORE INSERT ON own_read_marks
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  const asked = vi.fn(async (_address: string, _options: RequestInit) => Response.json({}));
  vi.stubGlobal('fetch', asked);
  markConversationReadProgressive('chat', '5', 0);
  const told = () => asked.mock.calls.filter(([address]) => address.endsWith('/chat/read'));
  await expect.poll(told).toMatchObject([[expect.anything(), { body: '{"sequence":"5"}' }]]);
});
