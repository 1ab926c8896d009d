import { expect, test } from 'vitest';
import { findBurstKind } from './burst-kind';
import { getRemainingReactions, quickReactionRow, REACTION_EMOJI, REACTION_EMOJIS } from './reaction-emojis';

test.each([
  [['🐱', '👍', '😘'], REACTION_EMOJI, '👍 😘 🙂 👎 🔥 ❤️'],
  [[], REACTION_EMOJI, '🙂 👍 👎 🔥 ❤️ 😘'],
  [['🐱', '👍', '😘', '🔥'], [], '👍 🔥'],
  [REACTION_EMOJIS, [], '🔥 👍 🙏 👌 😳 😂'],
])('with %j used often and %j as defaults, the quick row is %s', (frequent, defaults, row) => {
  expect(quickReactionRow(frequent, defaults, 6).join(' ')).toBe(row);
});

test('every reaction outside the quick row is offered exactly once', () => {
  const { next, grid } = getRemainingReactions(REACTION_EMOJI.slice(0, 6));
  expect([next, grid.length]).toEqual(['🙏', 56]);
  expect(getRemainingReactions(REACTION_EMOJIS)).toEqual({ next: '🔥', grid: [] });
});

test('the burst of a reaction has matching colours', () => {
  const colors = ['💔', '❤️', '🎉', '😂', '🗿'].map((emoji) => findBurstKind(emoji).colors[0]);
  expect(colors).toEqual(['#60baff', '#ff5e8a', '#ffcb48', '#ffcf55', '#ffc44e']);
});
