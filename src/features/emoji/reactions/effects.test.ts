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
function renderReactions(...reactions: Reaction[]) {
  const displayedRuns: number[] = [];
  const pills = reactions.map((reaction, index) => {
    const onRun = (run: number) => {
      displayedRuns[index] = run;
    };
    return createElement(Pill, { key: reaction.join(), reaction, onRun });
  });
  show(...pills);
  return displayedRuns;
}

const advance = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test('an effect plays only on its own reaction, and again each time', () => {
  const displayedRuns = renderReactions(['1', '🔥'], ['1', '👍'], ['1', '🔥', 'picture'], ['2', '🔥']);
  act(() => triggerReactionEffect('1', '🔥'));
  const [first = 0] = displayedRuns;
  expect(displayedRuns).toEqual([expect.any(Number), 0, 0, 0]);
  expect(first).toBeGreaterThan(0);
  act(() => triggerReactionEffect('1', '🔥'));
  expect(displayedRuns[0]).toBeGreaterThan(first);
});

test.each([
  [3999, true],
  [4000, false],
])('a pill first rendered %d ms after the reaction plays: %s', (delayMs, plays) => {
  triggerReactionEffect('3', '🎉');
  vi.advanceTimersByTime(delayMs);
  const displayedRuns = renderReactions(['3', '🎉']);
  expect(displayedRuns[0] !== 0).toBe(plays);
  const runAtStart = displayedRuns[0];
  advance(10_000);
  triggerReactionEffect('other', '🎉');
  expect(displayedRuns[0]).toBe(runAtStart);
});

test('reactions of other users wait until the list has settled, and play only if in view', () => {
  const displayedRuns = renderReactions(['4', '😂'], ['4', '👏'], ['5', '🙏']);
  let isVisible = true;
  queueReactionEffectsUntilSettled('4', ['😂'], () => true);
  advance(300);
  queueReactionEffectsUntilSettled('4', ['👏'], () => true);
  queueReactionEffectsUntilSettled('5', ['🙏'], () => isVisible);
  advance(400);
  noteReactionScrollActivity();
  advance(449);
  expect(displayedRuns).toEqual([0, 0, 0]);
  isVisible = false;
  advance(1);
  expect(displayedRuns).toEqual([0, expect.any(Number), 0]);
  expect(displayedRuns[1]).toBeGreaterThan(0);
});
