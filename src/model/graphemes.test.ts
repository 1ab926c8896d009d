import { expect, test } from 'vitest';
import { ALL_EMOJIS } from '@/features/emoji/emoji-table';
import { REACTION_EMOJIS } from '@/features/emoji/reactions/reaction-emojis';
import { graphemeEnd, graphemeStart, isSingleEmoji, previewOf } from './graphemes';
import { POLL_CLOSED_EMOJI, POLL_VOTE_EMOJI } from './poll-results';

test.each([
  ['an emoji', 'a😀b', 2, 1, 3],
  ['a skin tone', 'a👍🏽b', 3, 1, 5],
  ['a family', 'a👨‍👩‍👧b', 6, 1, 9],
  ['a flag', '🇩🇪🇷🇺', 6, 4, 8],
  ['a regional flag', 'a🏴󠁧󠁢󠁥󠁮󠁧󠁿b', 5, 1, 15],
  ['a row of flags', '🇩🇪🇷🇺', 4, 4, 4],
  ['an accent', 'ae\u0301b', 2, 1, 3],
  ['a letter', 'abc', 1, 1, 1],
])('a cut inside %s moves to its start or end', (_, text, position, start, end) => {
  expect([graphemeStart(text, position), graphemeEnd(text, position)]).toEqual([start, end]);
});

test('a preview shortens a long text without splitting an emoji', () => {
  expect(previewOf('a'.repeat(300))).toHaveLength(300);
  expect(previewOf(`a${'😀'.repeat(1000)}`)).toBe(`a${'😀'.repeat(149)}`);
});

test('every emoji in the picker can be a reaction, and no words can', () => {
  const emojis = [
    ...ALL_EMOJIS.map((entry) => entry.emoji),
    ...REACTION_EMOJIS,
    POLL_VOTE_EMOJI,
    POLL_CLOSED_EMOJI,
  ];
  expect(emojis.filter((emoji) => !isSingleEmoji(emoji))).toEqual([]);
  const words = ['Продам гараж', 'ok', '2200123456789012', '👍 да', '\u202E👍', ''];
  const invisibleOrSeveral = ['\u200D', '\uFE0F', '\u{E0020}', '👍👍', '👍'.repeat(8), '🇷', '👍\u200D'];
  expect([...words, ...invisibleOrSeveral].filter(isSingleEmoji)).toEqual([]);
});
