// @vitest-environment jsdom
import { act, createElement } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { openPage } from '../../../../tests/helpers/page';
import {
  noteReactionScrollActivity,
  queueReactionEffectsUntilSettled,
  triggerReactionEffect,
  useReactionEffectRun,
} from './effects';

const { show } = openPage();
beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

type Reaction = [messageId: string, emoji: string, attachmentId?: string];

function Pill({ reaction, onRun }: { reaction: Reaction; onRun(run: number): void }) {
  onRun(useReactionEffectRun(...reaction));
  return null;
}

/** Shows reactions and answers their runs, now and later. */
function runs(...reactions: Reaction[]) {
  const shown: number[] = [];
  const pills = reactions.map((reaction, index) => {
    const onRun = (run: number) => {
      shown[index] = run;
    };
    return createElement(Pill, { key: reaction.join(), reaction, onRun });
  });
  show(...pills);
  return shown;
}

const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test('each reaction plays anew, and only where it is shown', () => {
  const shown = runs(['1', '🔥'], ['1', '👍'], ['1', '🔥', 'picture'], ['2', '🔥']);
  act(() => triggerReactionEffect('1', '🔥'));
  const [first = 0] = shown;
  expect(shown).toEqual([expect.any(Number), 0, 0, 0]);
  expect(first).toBeGreaterThan(0);
  act(() => triggerReactionEffect('1', '🔥'));
  expect(shown[0]).toBeGreaterThan(first);
});

test.each([
  [3999, true],
  [4000, false],
])('a pill first shown %d ms after the reaction plays: %s', (late, plays) => {
  triggerReactionEffect('3', '🎉');
  vi.advanceTimersByTime(late);
  const shown = runs(['3', '🎉']);
  expect(shown[0] !== 0).toBe(plays);
  const before = shown[0];
  pass(10_000);
  triggerReactionEffect('other', '🎉');
  expect(shown[0]).toBe(before);
});

test('reactions of others wait until the list stands still, and play only in view', () => {
  const shown = runs(['4', '😂'], ['4', '👏'], ['5', '🙏']);
  let isVisible = true;
  queueReactionEffectsUntilSettled('4', ['😂'], () => true);
  pass(300);
  queueReactionEffectsUntilSettled('4', ['👏'], () => true);
  queueReactionEffectsUntilSettled('5', ['🙏'], () => isVisible);
  pass(400);
  noteReactionScrollActivity();
  pass(449);
  expect(shown).toEqual([0, 0, 0]);
  isVisible = false;
  pass(1);
  expect(shown).toEqual([0, expect.any(Number), 0]);
  expect(shown[1]).toBeGreaterThan(0);
});
