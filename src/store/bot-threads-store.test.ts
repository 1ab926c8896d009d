import { beforeEach, expect, test, vi } from 'vitest';
import type { BotThread } from '@/model/types/bots';

const api = vi.hoisted(() => ({
  createBotThread: vi.fn<() => Promise<BotThread>>(),
  deleteBotThread: vi.fn(async () => {}),
  listBotThreads: vi.fn<() => Promise<BotThread[]>>(),
}));
vi.mock('@/api/bot-platform-api', () => api);

const { createThreadWithTimeout, useBotThreadsStore } = await import('./bot-threads-store');
const { useConnectionStore } = await import('./connection-store');
const { useDraftStore } = await import('./draft-store');

const thread = (id: string): BotThread => ({ id, title: id, createdAt: '' });
const resolveAfter = (ms: number) =>
  new Promise<BotThread>((resolve) => {
    setTimeout(() => resolve(thread('new')), ms);
  });
const listIds = () => useBotThreadsStore.getState().byChat.chat?.map(({ id }) => id) ?? [];

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  useBotThreadsStore.setState({ byChat: {} });
  useConnectionStore.setState({ isOnline: true });
});

test.each([
  ['is ready in time', { respond: () => resolveAfter(2900), id: 'new', waitsMs: 2900, deletions: 0 }],
  [
    'is ready too late and gets removed',
    { respond: () => resolveAfter(9000), id: null, waitsMs: 3000, deletions: 1 },
  ],
  ['is rejected', { respond: () => Promise.reject(new Error('403')), id: null, waitsMs: 0, deletions: 0 }],
])('a thread for a message %s', async (_, { respond, id, waitsMs, deletions }) => {
  api.createBotThread.mockImplementation(respond);
  const start = Date.now();
  const creation = createThreadWithTimeout('bot', 'chat', 'Дача').then((result) => [
    result,
    Date.now() - start,
  ]);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await creation).toEqual([id, waitsMs]);
  expect(listIds()).toEqual(id ? [id] : []);
  expect(api.deleteBotThread).toHaveBeenCalledTimes(deletions);
});

test('no thread is created while offline', async () => {
  useConnectionStore.setState({ isOnline: false });
  expect(await createThreadWithTimeout('bot', 'chat', 'Дача')).toBeNull();
  expect(api.createBotThread).not.toHaveBeenCalled();
});

test('a thread list requested before a thread was created does not hide it', async () => {
  const responders: ((threads: BotThread[]) => void)[] = [];
  api.listBotThreads.mockImplementation(() => new Promise((resolve) => responders.push(resolve)));
  const loaded = useBotThreadsStore.getState().load('bot', 'chat');
  useBotThreadsStore.getState().add('chat', thread('new'));
  responders[0]!([]);
  await vi.waitFor(() => expect(responders).toHaveLength(2));
  responders[1]!([thread('new')]);
  await loaded;
  expect(listIds()).toEqual(['new']);
});

test('a draft in a thread that another device deletes moves to the chat', async () => {
  useDraftStore.getState().setDraft('chat/deleted', 'Купить гвозди');
  useDraftStore.getState().setDraft('chat/kept', 'Лыжи');
  api.listBotThreads.mockResolvedValue([thread('kept')]);
  await useBotThreadsStore.getState().load('bot', 'chat');
  expect(useDraftStore.getState().draftsByConversation).toEqual({
    chat: 'Купить гвозди',
    'chat/kept': 'Лыжи',
  });
});

test('a new thread does not move drafts out of threads whose list has not loaded yet', () => {
  useDraftStore.setState({ draftsByConversation: { 'chat/old': 'Лыжи' } });
  useBotThreadsStore.getState().add('chat', thread('new'));
  expect(useDraftStore.getState().draftsByConversation).toEqual({ 'chat/old': 'Лыжи' });
});
