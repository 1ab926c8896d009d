/** The cards of a long list that are rendered. */
export interface RenderedRange {
  /** Key of the first card. Null stands for the newest card, also after others have arrived. */
  from: string | null;
  count: number;
  /** Total height of the cards before and after them. */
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
/** In viewport heights: how far from the viewport cards are added, and how far away they are removed. */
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

/**
 * Call this once per frame until `isComplete`: cards outside the viewport are added one at a time. Returns
 * the same `range` if nothing changes.
 */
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
  const previousEnd = Math.min(keys.length, previousFirst + range.count);
  let isComplete = true;

  let first = previousFirst;
  let top = view.firstTop;
  // Removes cards far above the viewport.
  while (first < keys.length - 1 && top + heightAt(first) < -KEEP_RENDERED * viewHeight) {
    top += heightAt(first);
    first += 1;
  }
  // Adds cards above: all that are visible, then one more.
  while (first > 0 && top > -RENDER_AHEAD * viewHeight) {
    const isAhead = top <= 0;
    first -= 1;
    top -= heightAt(first);
    if (isAhead) {
      isComplete = false;
      break;
    }
  }

  // Adds cards below. Those that are already rendered may be further away than new ones.
  let end = first;
  let bottom = top;
  while (end < keys.length) {
    const wasRendered = end < previousEnd;
    const distance = wasRendered ? KEEP_RENDERED : RENDER_AHEAD;
    if (bottom >= (1 + distance) * viewHeight) break;
    const isAhead = !wasRendered && bottom >= viewHeight;
    bottom += heightAt(end);
    end += 1;
    if (isAhead) {
      isComplete = false;
      break;
    }
  }

  const next: RenderedRange = {
    from: first === 0 && view.isAtTop ? null : (keys[first] ?? null),
    count: end - first,
    above: Math.round(sumHeights(0, first)),
    below: Math.round(sumHeights(end, keys.length)),
  };
  const isSame = (Object.keys(next) as (keyof RenderedRange)[]).every(
    (field) => next[field] === range[field],
  );
  return { range: isSame ? range : next, isComplete };
}
