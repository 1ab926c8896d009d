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

/** Renders reactions and returns their runs, which keep updating. */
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

test('an effect plays only on its own reaction, and again each time', () => {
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
])('a pill first rendered %d ms after the reaction plays: %s', (late, plays) => {
  triggerReactionEffect('3', '🎉');
  vi.advanceTimersByTime(late);
  const shown = runs(['3', '🎉']);
  expect(shown[0] !== 0).toBe(plays);
  const before = shown[0];
  pass(10_000);
  triggerReactionEffect('other', '🎉');
  expect(shown[0]).toBe(before);
});

test('reactions of other users wait until the list has settled, and play only if in view', () => {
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
