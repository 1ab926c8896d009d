import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import { topicViewOf } from './topic-view';

const topics = [{ id: 'work' }] as GroupTopic[];

test.each([
  ['tabs', undefined, false, 'all'],
  ['list', undefined, false, 'list'],
  ['list', undefined, true, null],
  ['list', 'all', false, 'list'],
  ['tabs', 'list', false, 'all'],
  ['tabs', 'work', false, 'work'],
  ['tabs', 'gone', false, null],
] as const)('in the layout %s with %s chosen, wide: %s, it shows %s', (layout, selection, wide, shown) => {
  expect(topicViewOf({ layout, selection, wide, topics, unified: false })).toBe(shown);
  expect(topicViewOf({ layout, selection, wide, topics, unified: true })).toBe('all');
});
