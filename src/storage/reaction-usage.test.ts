import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  getFrequentlyUsedEmojis,
  getFrequentlyUsedReactions,
  recordEmojiUsage,
  recordReactionUsage,
} from './reaction-usage';
import { signInNewUser } from './test-fixtures';

beforeEach(() => {
  signInNewUser();
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

async function use(record: (emoji: string) => Promise<void>, emojis: string) {
  for (const emoji of emojis.split(' ')) {
    vi.advanceTimersByTime(1000);
    await record(emoji);
  }
}

test('emoji picked in the panel come before reactions, and each emoji appears once', async () => {
  expect(await getFrequentlyUsedEmojis(16)).toEqual([]);
  await use(recordReactionUsage, '🔥 🔥 👍 👍 👍');
  await use(recordEmojiUsage, '😂 😂 👍');
  expect(await getFrequentlyUsedEmojis(16)).toEqual(['😂', '👍', '🔥']);
  expect(await getFrequentlyUsedEmojis(2)).toEqual(['😂', '👍']);
  expect(await getFrequentlyUsedReactions(24)).toEqual(['👍', '🔥']);
});

test('reactions used equally often are ordered by last use', async () => {
  await use(recordReactionUsage, '🔥 👍 👏 🔥 👍');
  expect(await getFrequentlyUsedReactions(24)).toEqual(['👍', '🔥', '👏']);
  expect(await getFrequentlyUsedReactions(1)).toEqual(['👍']);
});

test('concurrent uses are all counted', async () => {
  await Promise.all([recordReactionUsage('🔥'), recordReactionUsage('🔥'), recordReactionUsage('👍')]);
  await use(recordReactionUsage, '👏');
  expect(await getFrequentlyUsedReactions(1)).toEqual(['🔥']);
});
