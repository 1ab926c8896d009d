import { beforeEach, expect, test, vi } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import { emitChannelEvent, emitServerEvent } from '@/session/server-events';
import { scheduledDraftKeyFor, useDraftStore } from './draft-store';

const { listGroupTopics } = vi.hoisted(() => ({ listGroupTopics: vi.fn<() => Promise<GroupTopic[]>>() }));
vi.mock('@/api/group-topics-api', () => ({ listGroupTopics }));

const { useGroupTopicsStore } = await import('./group-topics-store');
const store = useGroupTopicsStore.getState;
const topic = (id: string): GroupTopic => ({
  id,
  title: id,
  iconEmoji: null,
  createdBy: 'anna',
  closed: false,
  createdAt: '',
});

beforeEach(() => {
  listGroupTopics.mockReset();
});

test('callers share one load, and a change during it triggers one more', async () => {
  const responders: ((topics: GroupTopic[]) => void)[] = [];
  listGroupTopics.mockImplementation(() => new Promise((resolve) => responders.push(resolve)));
  const change = () => emitServerEvent('conversation.topics_changed', { conversationId: 'chat' });
  change();
  expect(listGroupTopics).not.toHaveBeenCalled();
  const loads = [store().load('chat'), store().load('chat')];
  expect(listGroupTopics).toHaveBeenCalledTimes(1);
  change();
  responders[0]!([topic('old')]);
  await vi.waitFor(() => expect(listGroupTopics).toHaveBeenCalledTimes(2));
  responders[1]!([topic('old'), topic('new')]);
  await Promise.all(loads);
  expect(store().byChat.chat?.map(({ id }) => id)).toEqual(['old', 'new']);
  expect(listGroupTopics).toHaveBeenCalledTimes(2);
});

test('changes to topics that were missed while disconnected appear after reconnecting', async () => {
  store().setTopics('away', [topic('old'), topic('gone')]);
  listGroupTopics.mockResolvedValue([topic('old')]);
  emitChannelEvent('connected', undefined);
  await vi.waitFor(() => expect(store().byChat.away?.map(({ id }) => id)).toEqual(['old']));
});

test('the topics of many groups are not all requested at once', async () => {
  const response = Promise.withResolvers<GroupTopic[]>();
  listGroupTopics.mockReturnValue(response.promise);
  const chatIds = Array.from({ length: 20 }, (_, index) => `group-${index}`);
  for (const chatId of chatIds) store().setTopics(chatId, []);
  emitChannelEvent('connected', undefined);
  expect(listGroupTopics.mock.calls.length).toBeLessThan(chatIds.length);
  response.resolve([topic('new')]);
  await vi.waitFor(() => {
    for (const chatId of chatIds) expect(store().byChat[chatId]).toHaveLength(1);
  });
});

test('a topic created while the list was loading is kept, and every draft stays in its topic', async () => {
  const olderResponse = Promise.withResolvers<GroupTopic[]>();
  listGroupTopics.mockReturnValueOnce(olderResponse.promise).mockResolvedValue([topic('old'), topic('new')]);
  const { setDraft } = useDraftStore.getState();
  setDraft('first/old', 'Берём гречку');
  const load = store().load('first');
  store().upsert('first', topic('new'));
  setDraft('first/new', 'Привет');
  olderResponse.resolve([topic('old')]);
  await load;
  expect(store().byChat.first?.map(({ id }) => id)).toEqual(['old', 'new']);
  const drafts = { 'first/old': 'Берём гречку', 'first/new': 'Привет' };
  expect(useDraftStore.getState().draftsByConversation).toEqual(drafts);
});

test('the draft of a removed topic is in the general thread by the time the topic disappears', () => {
  store().setTopics('chat', [topic('a'), topic('b')]);
  const drafts = { chat: 'Привет', 'chat/a': 'Берём гречку', 'chat/b': 'Идём', 'chat-2/a': 'Нет' };
  const scheduledDrafts = {
    [scheduledDraftKeyFor('chat', 'a')]: 'И рис',
    [scheduledDraftKeyFor('chat', 'b')]: 'Пора',
  };
  useDraftStore.setState({ draftsByConversation: { ...drafts, ...scheduledDrafts } });
  let draftAtRemoval: string | undefined;
  const stop = useGroupTopicsStore.subscribe(() => {
    draftAtRemoval ??= useDraftStore.getState().draftsByConversation.chat;
  });
  store().remove('chat', 'a');
  stop();
  expect(draftAtRemoval).toBe('Привет\nБерём гречку');
  const { draftsByConversation } = useDraftStore.getState();
  expect(draftsByConversation).toEqual({
    chat: draftAtRemoval,
    'chat/b': 'Идём',
    'chat-2/a': 'Нет',
    [scheduledDraftKeyFor('chat')]: 'И рис',
    [scheduledDraftKeyFor('chat', 'b')]: 'Пора',
  });
});

test('a chat whose selected topic is removed shows its general thread', () => {
  store().setTopics('chat', [topic('a'), topic('b')]);
  store().select('chat', 'a');
  store().remove('chat', 'b');
  expect(store().selection.chat).toBe('a');
  store().remove('chat', 'a');
  expect(store().selection.chat).toBeNull();
});
