import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import { topicsLine } from './topics-line';

test('the topic with the newest message is listed first', () => {
  const topics = [
    { id: 'a', title: 'Кухня', iconEmoji: null },
    { id: 'b', title: 'Крыша', iconEmoji: '🏠' },
  ] as GroupTopic[];
  expect(topicsLine(topics, 'b')).toBe('🏠 Крыша, # General, # Кухня');
  expect(topicsLine(topics, 'gone')).toBe('# General, # Кухня, 🏠 Крыша');
});
