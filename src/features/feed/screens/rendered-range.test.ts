import { expect, test } from 'vitest';
import { getInitialRange, type RenderedRange, skipRemovedCards, updateRenderedRange } from './rendered-range';

const KEYS = Array.from({ length: 40 }, (_, index) => `card ${index}`);
/** Estimated height of cards that have not been measured. */
const CARD_HEIGHT = 320;
const VIEW = { keys: KEYS, heights: new Map<string, number>(), viewHeight: 800, isAtTop: false };

/** Simulates frames until all cards around the viewport are rendered. */
function renderUntilComplete(range: RenderedRange, view: Parameters<typeof updateRenderedRange>[1]) {
  const counts: number[] = [];
  let { firstTop } = view;
  for (let frames = 0; frames < 50; frames++) {
    const next = updateRenderedRange(range, { ...view, firstTop });
    const getOffset = ({ from }: RenderedRange) => Math.max(0, view.keys.indexOf(from ?? '')) * CARD_HEIGHT;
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
  const addedPerFrame = counts.slice(1).map((count, index) => count - counts[index]!);
  expect(Math.max(...addedPerFrame)).toBe(1);
  expect(range.above + range.count * CARD_HEIGHT + range.below).toBe(40 * CARD_HEIGHT);
});

test('far down, only cards around the viewport are rendered, and new ones at the top are not', () => {
  const { range } = renderUntilComplete(getInitialRange(40), { ...VIEW, firstTop: -20 * CARD_HEIGHT });
  expect(KEYS.indexOf(range.from!)).toBeGreaterThan(12);
  expect(range.count).toBeLessThan(12);

  const keys = [...Array.from({ length: 200 }, (_, index) => `new ${index}`), ...KEYS];
  const after = renderUntilComplete(range, { ...VIEW, keys, firstTop: -900 }).range;
  expect(after.from).toBe(range.from);
  expect(after.above - range.above).toBe(200 * CARD_HEIGHT);
});

test('at the top, the range starts with whichever card is the newest, not with a certain one', () => {
  expect(
    updateRenderedRange(getInitialRange(3), { ...VIEW, firstTop: 100, isAtTop: true }).range.from,
  ).toBeNull();
});

test('when the first rendered card is removed, the next remaining one takes its place', () => {
  const range = { from: 'b', count: 3, above: 320, below: 0 };
  expect(skipRemovedCards(range, ['a', 'b', 'c', 'd'], ['a', 'd'])).toEqual({ ...range, from: 'd' });
  expect(skipRemovedCards(range, ['a', 'b', 'c'], ['new', 'a', 'b'])).toBe(range);
});
