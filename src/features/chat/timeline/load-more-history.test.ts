import { expect, test } from 'vitest';
import type { ConversationTimeline } from '@/model/types/timeline';
import { mayHaveOlder } from './load-more-history';

const topics = [{ id: 'new', title: 'Дача', createdAt: '2031-05-02T00:00:00.000Z' }];
const loaded = {
  rows: [{ createdAt: '2031-05-01T00:00:00.000Z' }],
  hasMoreOlder: true,
} as ConversationTimeline;

test.each([
  ['new', false],
  [null, true],
  ['all', true],
])('whether older messages of "%s" may be missing: %s', (view, may) => {
  expect(mayHaveOlder(loaded, { topics, view })).toBe(may);
});
