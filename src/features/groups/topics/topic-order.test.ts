import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import { listThreadRows, sortByActivity } from './topic-order';

const topic = (id: string, createdAt = ''): GroupTopic => ({
  id,
  title: id,
  iconEmoji: null,
  createdBy: '',
  closed: false,
  createdAt,
});
const topics = [topic('quiet'), topic('new', '2026-12-01T00:00:00Z'), topic('lively')];
const NOW = Date.parse('2026-12-02T00:00:00Z');
const lastMessage = (at: number) => ({ author: '', text: '', at });

test('topics are sorted by their newest message, or by creation time if there is none', () => {
  expect(sortByActivity(topics, { lively: NOW }).map(({ id }) => id)).toEqual(['lively', 'new', 'quiet']);
  const rows = (messages: Record<string, ReturnType<typeof lastMessage>>) =>
    listThreadRows(topics, messages).map(({ key }) => key);
  expect(rows({ lively: lastMessage(NOW) })).toEqual(['lively', 'new', 'main', 'quiet']);
  expect(rows({ main: lastMessage(NOW + 1), lively: lastMessage(NOW) })).toEqual([
    'main',
    'lively',
    'new',
    'quiet',
  ]);
});
