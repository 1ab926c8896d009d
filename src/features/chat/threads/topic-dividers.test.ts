import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import type { MessageRow } from '@/model/types/timeline';
import { getTopicDividers } from './topic-dividers';

const at = (day: number, minute: number) => new Date(2026, 0, day, 12, minute).toISOString();
const row = (createdAt: string, threadId: string | null, systemNoticeType: string | null = null) =>
  ({ createdAt, threadId, systemNoticeType }) as MessageRow;
const topic = (id: string, createdAt: string) => ({ id, createdAt }) as GroupTopic;

test('dividers show where the topic changes, and where a topic was created', () => {
  const rows = [
    row(at(2, 1), 'work'),
    row(at(1, 9), 'work'),
    row(at(1, 8), null, 'TITLE_CHANGED'),
    row(at(1, 7), 'work'),
    row(at(1, 6), 'work'),
    row(at(1, 5), 'deleted'),
    row(at(1, 4), null),
  ];
  const topics = [topic('old', at(1, 1)), topic('work', at(1, 6)), topic('late', at(3, 1))];
  const dividers = getTopicDividers(rows, { topics, isBotChat: false });
  expect(rows.map((shown) => dividers.get(shown)?.startedTopicId)).toEqual([
    'work', // a new day
    'work', // after a notice
    undefined,
    undefined,
    'work',
    undefined, // its topic no longer exists
    null,
  ]);
  expect(dividers.get(rows[4]!)?.created).toEqual(['work']);
  expect(dividers.get(rows[0]!)?.createdSince).toEqual(['late']);
});
