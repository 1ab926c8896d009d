import { expect, test } from 'vitest';
import { firstPart, type RenderedRange, skipRemovedCards, updateRenderedRange } from './rendered-range';

const KEYS = Array.from({ length: 40 }, (_, index) => `card ${index}`);
const VIEW = { keys: KEYS, heights: new Map<string, number>(), viewHeight: 800, isAtTop: false };

/** Runs frame by frame until nothing more is rendered ahead. */
function settle(part: RenderedRange, view: Parameters<typeof updateRenderedRange>[1]) {
  const counts: number[] = [];
  let { firstTop } = view;
  for (let frames = 0; frames < 50; frames++) {
    const next = updateRenderedRange(part, { ...view, firstTop });
    const placeOf = ({ from }: RenderedRange) => Math.max(0, view.keys.indexOf(from ?? '')) * 320;
    firstTop += placeOf(next.part) - placeOf(part);
    part = next.part;
    counts.push(part.count);
    if (next.isComplete) return { part, counts };
  }
  throw new Error('still drawing');
}

test('the viewport is filled immediately, the rest is rendered one card at a time', () => {
  const { part, counts } = settle(firstPart(40), { ...VIEW, firstTop: 100 });
  expect(part.from).toBe('card 0');
  expect(counts[0]).toBeGreaterThanOrEqual(3);
  expect(counts.slice(1).every((count, index) => count - counts[index]! <= 1)).toBe(true);
  expect(part.above + part.count * 320 + part.below).toBe(40 * 320);
});

test('far down, only cards around the viewport are rendered, not new ones at the top', () => {
  const { part } = settle(firstPart(40), { ...VIEW, firstTop: -6400 });
  expect(KEYS.indexOf(part.from!)).toBeGreaterThan(12);
  expect(part.count).toBeLessThan(12);

  const keys = [...Array.from({ length: 200 }, (_, index) => `new ${index}`), ...KEYS];
  const after = settle(part, { ...VIEW, keys, firstTop: -900 }).part;
  expect(after.from).toBe(part.from);
  expect(after.above - part.above).toBe(200 * 320);
});

test('at the top, the newest card is rendered, whichever it is', () => {
  expect(updateRenderedRange(firstPart(3), { ...VIEW, firstTop: 100, isAtTop: true }).part.from).toBeNull();
});

test('when the first rendered card is removed, the next remaining one takes its place', () => {
  const part = { from: 'b', count: 3, above: 320, below: 0 };
  expect(skipRemovedCards(part, ['a', 'b', 'c', 'd'], ['a', 'd'])).toEqual({ ...part, from: 'd' });
  expect(skipRemovedCards(part, ['a', 'b', 'c'], ['new', 'a', 'b'])).toBe(part);
});
