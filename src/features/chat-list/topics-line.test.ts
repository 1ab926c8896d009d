import { expect, test } from 'vitest';
import type { GroupTopic } from '@/model/types/groups';
import { formatTopicsLine } from './topics-line';

test('the topic with the newest message is listed first, or else the general one', () => {
  const topics = [
    { id: 'a', title: 'Кухня', iconEmoji: null },
    { id: 'b', title: 'Крыша', iconEmoji: '🏠' },
  ] as GroupTopic[];
  expect(formatTopicsLine(topics, 'b')).toBe('🏠 Крыша, # General, # Кухня');
  expect(formatTopicsLine(topics, 'gone')).toBe('# General, # Кухня, 🏠 Крыша');
});
