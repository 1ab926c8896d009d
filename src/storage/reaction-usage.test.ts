import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  getFrequentlyUsedEmojis,
  getFrequentlyUsedReactions,
  recordEmojiUsage,
  recordReactionUsage,
} from './reaction-usage';
import { signInSomebodyNew } from './test-records';

beforeEach(() => {
  signInSomebodyNew();
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

async function use(record: (emoji: string) => Promise<void>, emojis: string) {
  for (const emoji of emojis.split(' ')) {
    vi.advanceTimersByTime(1000);
    await record(emoji);
  }
}

test('what was picked in the panel comes before reactions, and each emoji once', async () => {
  expect(await getFrequentlyUsedEmojis(16)).toEqual([]);
  await use(recordReactionUsage, '🔥 🔥 👍 👍 👍');
  await use(recordEmojiUsage, '😂 😂 👍');
  expect(await getFrequentlyUsedEmojis(16)).toEqual(['😂', '👍', '🔥']);
  expect(await getFrequentlyUsedEmojis(2)).toEqual(['😂', '👍']);
  expect(await getFrequentlyUsedReactions(24)).toEqual(['👍', '🔥']);
});

test('of reactions used equally often the latest comes first', async () => {
  await use(recordReactionUsage, '🔥 👍 👏 🔥 👍');
  expect(await getFrequentlyUsedReactions(24)).toEqual(['👍', '🔥', '👏']);
  expect(await getFrequentlyUsedReactions(1)).toEqual(['👍']);
});

test('uses counted at the same moment are all counted', async () => {
  await Promise.all([recordReactionUsage('🔥'), recordReactionUsage('🔥'), recordReactionUsage('👍')]);
  await use(recordReactionUsage, '👏');
  expect(await getFrequentlyUsedReactions(1)).toEqual(['🔥']);
});
