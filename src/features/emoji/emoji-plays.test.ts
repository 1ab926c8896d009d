import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { markAnimatedEmojiPlayed, mayPlay, setVisibleAnimatedEmojiMessages } from './emoji-plays';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

test('a message in view plays, then rests for half a minute', () => {
  expect(mayPlay('a')).toBe(false);
  setVisibleAnimatedEmojiMessages(['a', 'b']);
  markAnimatedEmojiPlayed('a');
  expect([mayPlay('a'), mayPlay('b')]).toEqual([false, true]);
  vi.advanceTimersByTime(29_999);
  expect(mayPlay('a')).toBe(false);
  vi.advanceTimersByTime(1);
  expect(mayPlay('a')).toBe(true);
  setVisibleAnimatedEmojiMessages(['b', 'c']);
  expect([mayPlay('a'), mayPlay('c')]).toEqual([false, true]);
});
