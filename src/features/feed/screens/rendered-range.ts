/** The rendered cards of a long list, and the space that the others need. */
export interface RenderedRange {
  /** Key of the first card; null for the newest, whichever that is. */
  from: string | null;
  count: number;
  above: number;
  below: number;
}

interface View {
  keys: string[];
  /** Heights of the cards that have been rendered once. */
  heights: ReadonlyMap<string, number>;
  /** Position of the first rendered card, relative to the top of the viewport. */
  firstTop: number;
  viewHeight: number;
  /** New cards above should come into view. */
  isAtTop: boolean;
}

const FIRST_COUNT = 3;
const GUESSED_HEIGHT = 320;
/** In viewport heights: how far ahead cards are rendered, and how far away they are kept. */
const AHEAD = 1;
const STAYS = 2;

export const firstPart = (length: number): RenderedRange => ({
  from: null,
  count: FIRST_COUNT,
  above: 0,
  below: Math.max(0, length - FIRST_COUNT) * GUESSED_HEIGHT,
});

/** If the first rendered card was removed, starts with the next remaining one. */
export function skipRemovedCards(part: RenderedRange, before: string[], keys: string[]): RenderedRange {
  if (part.from === null || keys.includes(part.from)) return part;
  const left = new Set(keys);
  const from = before.slice(before.indexOf(part.from)).find((key) => left.has(key));
  return { ...part, from: from ?? keys.at(-1) ?? null };
}

/** Returns the same `part` if nothing changes. `isComplete`: nothing more is to be rendered ahead. */
export function updateRenderedRange(
  part: RenderedRange,
  view: View,
): { part: RenderedRange; isComplete: boolean } {
  const { keys, heights, viewHeight } = view;
  const known = keys.flatMap((key) => heights.get(key) ?? []);
  const usual =
    known.length > 0 ? known.reduce((sum, height) => sum + height, 0) / known.length : GUESSED_HEIGHT;
  const heightAt = (index: number) => heights.get(keys[index]!) ?? usual;
  const heightOf = (from: number, to: number) => {
    let sum = 0;
    for (let index = from; index < to; index++) sum += heightAt(index);
    return sum;
  };

  const before = part.from === null ? 0 : Math.max(0, keys.indexOf(part.from));
  const end = Math.min(keys.length, before + part.count);
  let isComplete = true;

  let first = before;
  let top = view.firstTop;
  while (first < keys.length - 1 && top + heightAt(first) < -STAYS * viewHeight) top += heightAt(first++);
  while (first > 0 && top > -AHEAD * viewHeight) {
    const isAhead = top <= 0;
    top -= heightAt(--first);
    if (isAhead) {
      isComplete = false;
      break;
    }
  }

  let last = first;
  let bottom = top;
  while (last < keys.length && bottom < (last < end ? 1 + STAYS : 1 + AHEAD) * viewHeight) {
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
    above: Math.round(heightOf(0, first)),
    below: Math.round(heightOf(last, keys.length)),
  };
  const isSame = (Object.keys(next) as (keyof RenderedRange)[]).every((field) => next[field] === part[field]);
  return { part: isSame ? part : next, isComplete };
}
