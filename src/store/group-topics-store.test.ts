import { beforeEach, expect, test, vi } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';

const { listGroupTopics } = vi.hoisted(() => ({ listGroupTopics: vi.fn<() => Promise<GroupTopic[]>>() }));
vi.mock('@/api/group-topics-api', () => ({ listGroupTopics }));

const { useGroupTopicsStore } = await import('./group-topics-store');
const store = useGroupTopicsStore.getState;
const topic = (id: string): GroupTopic => ({
  ...{ id, title: id, iconEmoji: null, createdBy: 'anna', closed: false, createdAt: '' },
});

beforeEach(() => {
  listGroupTopics.mockReset();
});

test('callers share one load; a change while it runs brings one more', async () => {
  const answers: ((topics: GroupTopic[]) => void)[] = [];
  listGroupTopics.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const loads = [store().load('chat'), store().load('chat')];
  expect(listGroupTopics).toHaveBeenCalledTimes(1);
  void store().load('chat', true);
  answers[0]!([topic('old')]);
  await vi.waitFor(() => expect(listGroupTopics).toHaveBeenCalledTimes(2));
  answers[1]!([topic('old'), topic('new')]);
  await Promise.all(loads);
  expect(store().byChat.chat?.map(({ id }) => id)).toEqual(['old', 'new']);
  expect(listGroupTopics).toHaveBeenCalledTimes(2);
});

test('a chat that loses the topic in view shows its general thread', () => {
  store().setTopics('chat', [topic('a'), topic('b')]);
  store().select('chat', 'a');
  store().remove('chat', 'b');
  expect(store().selection.chat).toBe('a');
  store().remove('chat', 'a');
  expect(store().selection.chat).toBeNull();
});
