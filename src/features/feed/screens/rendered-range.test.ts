import { expect, test } from 'vitest';
import { getInitialRange, type RenderedRange, skipRemovedCards, updateRenderedRange } from './rendered-range';

const KEYS = Array.from({ length: 40 }, (_, index) => `card ${index}`);
const VIEW = { keys: KEYS, heights: new Map<string, number>(), viewHeight: 800, isAtTop: false };

/** Simulates frames until all cards around the viewport are rendered. */
function renderUntilComplete(range: RenderedRange, view: Parameters<typeof updateRenderedRange>[1]) {
  const counts: number[] = [];
  let { firstTop } = view;
  for (let frames = 0; frames < 50; frames++) {
    const next = updateRenderedRange(range, { ...view, firstTop });
    const getOffset = ({ from }: RenderedRange) => Math.max(0, view.keys.indexOf(from ?? '')) * 320;
    firstTop += getOffset(next.range) - getOffset(range);
    range = next.range;
    counts.push(range.count);
    if (next.isComplete) return { range, counts };
  }
  throw new Error('not complete after 50 frames');
}

test('the viewport is filled immediately, the rest is rendered one card at a time', () => {
  const { range, counts } = renderUntilComplete(getInitialRange(40), { ...VIEW, firstTop: 100 });
  expect(range.from).toBe('card 0');
  expect(counts[0]).toBeGreaterThanOrEqual(3);
  expect(counts.slice(1).every((count, index) => count - counts[index]! <= 1)).toBe(true);
  expect(range.above + range.count * 320 + range.below).toBe(40 * 320);
});

test('far down, only cards around the viewport are rendered, and new ones at the top are not', () => {
  const { range } = renderUntilComplete(getInitialRange(40), { ...VIEW, firstTop: -6400 });
  expect(KEYS.indexOf(range.from!)).toBeGreaterThan(12);
  expect(range.count).toBeLessThan(12);

  const keys = [...Array.from({ length: 200 }, (_, index) => `new ${index}`), ...KEYS];
  const after = renderUntilComplete(range, { ...VIEW, keys, firstTop: -900 }).range;
  expect(after.from).toBe(range.from);
  expect(after.above - range.above).toBe(200 * 320);
});

test('at the top, the newest card is rendered, whichever it is', () => {
  expect(
    updateRenderedRange(getInitialRange(3), { ...VIEW, firstTop: 100, isAtTop: true }).range.from,
  ).toBeNull();
});

test('when the first rendered card is removed, the next remaining one takes its place', () => {
  const range = { from: 'b', count: 3, above: 320, below: 0 };
  expect(skipRemovedCards(range, ['a', 'b', 'c', 'd'], ['a', 'd'])).toEqual({ ...range, from: 'd' });
  expect(skipRemovedCards(range, ['a', 'b', 'c'], ['new', 'a', 'b'])).toBe(range);
});
