import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import type { ConversationTimeline } from '@/model/types/timeline';
import { mayHaveOlder, resolveTopicView } from './topic-view';

const topics = [{ id: 'work' }] as GroupTopic[];

test.each([
  ['tabs', undefined, false, 'all'],
  ['list', undefined, false, 'list'],
  ['list', undefined, true, null],
  ['list', 'all', false, 'list'],
  ['tabs', 'list', false, 'all'],
  ['tabs', 'work', false, 'work'],
  ['tabs', 'gone', false, null],
] as const)('the layout %s with %s selected, wide: %s, shows %s', (layout, selection, wide, shown) => {
  expect(resolveTopicView({ layout, selection, wide, topics, unified: false })).toBe(shown);
  expect(resolveTopicView({ layout, selection, wide, topics, unified: true })).toBe('all');
});

const dated = [{ id: 'new', title: 'Дача', createdAt: '2031-05-02T00:00:00.000Z' }];
const loaded = {
  rows: [{ createdAt: '2031-05-01T00:00:00.000Z' }],
  hasMoreOlder: true,
} as ConversationTimeline;

test.each([
  ['new', false],
  [null, true],
  ['all', true],
])('in the topic view "%s", older messages may be missing: %s', (view, expected) => {
  expect(mayHaveOlder(loaded, { topics: dated, view })).toBe(expected);
});
