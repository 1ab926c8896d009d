/** The rendered cards of a long list, and the space that the others need. */
export interface RenderedRange {
  /** Key of the first card; null for the newest, whichever that is. */
  from: string | null;
  count: number;
  above: number;
  below: number;
}

interface Viewport {
  keys: string[];
  /** Heights of the cards that have been rendered once. */
  heights: ReadonlyMap<string, number>;
  /** Position of the first rendered card, relative to the top of the viewport. */
  firstTop: number;
  viewHeight: number;
  /** New cards above should come into view. */
  isAtTop: boolean;
}

const INITIAL_COUNT = 3;
const ESTIMATED_HEIGHT = 320;
/** In viewport heights: how far ahead cards are rendered, and how far away they are kept. */
const RENDER_AHEAD = 1;
const KEEP_RENDERED = 2;

export const getInitialRange = (length: number): RenderedRange => ({
  from: null,
  count: INITIAL_COUNT,
  above: 0,
  below: Math.max(0, length - INITIAL_COUNT) * ESTIMATED_HEIGHT,
});

/** If the first rendered card was removed, starts with the next remaining one. */
export function skipRemovedCards(
  range: RenderedRange,
  previousKeys: string[],
  keys: string[],
): RenderedRange {
  if (range.from === null || keys.includes(range.from)) return range;
  const remainingKeys = new Set(keys);
  const from = previousKeys.slice(previousKeys.indexOf(range.from)).find((key) => remainingKeys.has(key));
  return { ...range, from: from ?? keys.at(-1) ?? null };
}

/** Returns the same `range` if nothing changes. `isComplete`: nothing more is to be rendered ahead. */
export function updateRenderedRange(
  range: RenderedRange,
  view: Viewport,
): { range: RenderedRange; isComplete: boolean } {
  const { keys, heights, viewHeight } = view;
  const knownHeights = keys.flatMap((key) => heights.get(key) ?? []);
  const averageHeight =
    knownHeights.length > 0
      ? knownHeights.reduce((sum, height) => sum + height, 0) / knownHeights.length
      : ESTIMATED_HEIGHT;
  const heightAt = (index: number) => heights.get(keys[index]!) ?? averageHeight;
  const sumHeights = (from: number, to: number) => {
    let sum = 0;
    for (let index = from; index < to; index++) sum += heightAt(index);
    return sum;
  };

  const previousFirst = range.from === null ? 0 : Math.max(0, keys.indexOf(range.from));
  const end = Math.min(keys.length, previousFirst + range.count);
  let isComplete = true;

  let first = previousFirst;
  let top = view.firstTop;
  while (first < keys.length - 1 && top + heightAt(first) < -KEEP_RENDERED * viewHeight)
    top += heightAt(first++);
  while (first > 0 && top > -RENDER_AHEAD * viewHeight) {
    const isAhead = top <= 0;
    top -= heightAt(--first);
    if (isAhead) {
      isComplete = false;
      break;
    }
  }

  let last = first;
  let bottom = top;
  while (last < keys.length && bottom < (last < end ? 1 + KEEP_RENDERED : 1 + RENDER_AHEAD) * viewHeight) {
    const isAhead = last >= end && bottom >= viewHeight;
    bottom += heightAt(last++);
    if (isAhead) {
      isComplete = false;
      break;
    }
  }

  const next: RenderedRange = {
    from: first === 0 && view.isAtTop ? null : (keys[first] ?? null),
    count: last - first,
    above: Math.round(sumHeights(0, first)),
    below: Math.round(sumHeights(last, keys.length)),
  };
  const isSame = (Object.keys(next) as (keyof RenderedRange)[]).every(
    (field) => next[field] === range[field],
  );
  return { range: isSame ? range : next, isComplete };
}
