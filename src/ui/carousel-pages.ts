/**
 * The visible page and its neighbours are side by side. A position never changes while its page is visible.
 */
export interface CarouselPage {
  id: string;
  /** In page widths from the start of the row. */
  position: number;
}

export interface CarouselRow {
  pages: CarouselPage[];
  /** The position of the visible page. */
  position: number;
}

export type Direction = 1 | -1;

const findPageAt = (row: CarouselRow, position: number) =>
  row.pages.find((page) => page.position === position);

export const getVisiblePage = (row: CarouselRow): string | undefined => findPageAt(row, row.position)?.id;

/** Returns a row of the page and its neighbours in `order`, the list of all pages. */
function createRowAt(position: number, id: string, order: string[]): CarouselRow {
  const index = order.indexOf(id);
  const pages: CarouselPage[] = [{ id, position }];
  if (index >= 0) {
    const [previous, next] = [order[index - 1], order[index + 1]];
    if (previous) pages.unshift({ id: previous, position: position - 1 });
    if (next) pages.push({ id: next, position: position + 1 });
  }
  return { pages, position };
}

export const createCarouselRow = (id: string, order: string[]): CarouselRow => createRowAt(0, id, order);

/** Puts a page beside the visible one, so that the row can slide to it. */
export function insertNextPage(row: CarouselRow, id: string, direction: Direction): CarouselRow {
  const position = row.position + direction;
  const others = row.pages.filter((page) => page.position !== position && page.id !== id);
  // In order, because browsers lose the scroll position of an element that is moved.
  return { ...row, pages: [...others, { id, position }].sort((a, b) => a.position - b.position) };
}

/** Call this after a slide, once its target is visible. */
export function advanceRow(row: CarouselRow, direction: Direction, order: string[]): CarouselRow {
  const target = findPageAt(row, row.position + direction);
  return target ? createRowAt(target.position, target.id, order) : row;
}

/** Adapts to a changed list of all pages. Returns the same object if that changes nothing here. */
export function updatePageOrder(row: CarouselRow, order: string[]): CarouselRow {
  const visibleId = getVisiblePage(row);
  if (!visibleId) return row;
  const next = createRowAt(row.position, visibleId, order);
  return JSON.stringify(next) === JSON.stringify(row) ? row : next;
}

/** Returns the direction to slide from one page to another; null if either is not in the list. */
export function getSlideDirection(from: string | undefined, to: string, order: string[]): Direction | null {
  const start = order.indexOf(from ?? '');
  const end = order.indexOf(to);
  if (start < 0 || end < 0) return null;
  return end >= start ? 1 : -1;
}
