/** The visible page and its neighbours are side by side. A position never changes while its page is visible. */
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

export const getVisiblePage = ({ pages, position: at }: CarouselRow): string | undefined =>
  pages.find(({ position }) => position === at)?.id;

/** Returns only the page at `at` and its neighbours in the list of all pages. */
function createRowAt(id: string, at: number, order: string[]): CarouselRow {
  const index = order.indexOf(id);
  const pages = [-1, 0, 1].flatMap((step) => {
    const neighbour = step === 0 ? id : index < 0 ? undefined : order[index + step];
    return neighbour ? [{ id: neighbour, position: at + step }] : [];
  });
  return { pages, position: at };
}

export const createCarouselRow = (id: string, order: string[]): CarouselRow => createRowAt(id, 0, order);

/** Puts a page beside the visible one, so that the row can slide to it. */
export function insertNextPage(row: CarouselRow, id: string, direction: Direction): CarouselRow {
  const position = row.position + direction;
  const others = row.pages.filter((page) => page.position !== position && page.id !== id);
  // In order, because browsers lose the scroll position of an element that is moved.
  return { ...row, pages: [...others, { id, position }].sort((a, b) => a.position - b.position) };
}

/** Call this after a slide, once its target is visible. */
export function advanceRow(row: CarouselRow, direction: Direction, order: string[]): CarouselRow {
  const at = row.position + direction;
  const target = row.pages.find(({ position }) => position === at);
  return target ? createRowAt(target.id, at, order) : row;
}

/** Adapts to a changed list of all pages. Returns the same object if that changes nothing here. */
export function updatePageOrder(row: CarouselRow, order: string[]): CarouselRow {
  const visibleId = getVisiblePage(row);
  if (!visibleId) return row;
  const next = createRowAt(visibleId, row.position, order);
  return JSON.stringify(next) === JSON.stringify(row) ? row : next;
}

/** Returns the direction to slide from one page to another; null if either is not in the list. */
export function getSlideDirection(from: string | undefined, to: string, order: string[]): Direction | null {
  const start = order.indexOf(from ?? '');
  const end = order.indexOf(to);
  if (start < 0 || end < 0) return null;
  return end >= start ? 1 : -1;
}
