/** The visible page and its neighbours are side by side. A place never changes while its page is visible. */
export interface CarouselPage {
  id: string;
  /** In page widths from the start of the row. */
  place: number;
}

export interface CarouselRow {
  pages: CarouselPage[];
  /** The visible place. */
  at: number;
}

export type Direction = 1 | -1;

export const getVisiblePage = ({ pages, at }: CarouselRow): string | undefined =>
  pages.find(({ place }) => place === at)?.id;

/** Returns only the page at `at` and its neighbours in the list of all pages. */
function restingOn(id: string, at: number, order: string[]): CarouselRow {
  const index = order.indexOf(id);
  const pages = [-1, 0, 1].flatMap((step) => {
    const neighbour = step === 0 ? id : index < 0 ? undefined : order[index + step];
    return neighbour ? [{ id: neighbour, place: at + step }] : [];
  });
  return { pages, at };
}

export const createCarouselRow = (id: string, order: string[]): CarouselRow => restingOn(id, 0, order);

/** Puts a page beside the visible one, so that the row can slide to it. */
export function insertNextPage(row: CarouselRow, id: string, direction: Direction): CarouselRow {
  const place = row.at + direction;
  const others = row.pages.filter((page) => page.place !== place && page.id !== id);
  // In order, because browsers lose the scroll position of an element that is moved.
  return { ...row, pages: [...others, { id, place }].sort((a, b) => a.place - b.place) };
}

/** Call this after a slide, once its target is visible. */
export function advanceRow(row: CarouselRow, direction: Direction, order: string[]): CarouselRow {
  const at = row.at + direction;
  const target = row.pages.find(({ place }) => place === at);
  return target ? restingOn(target.id, at, order) : row;
}

/** Adapts to a changed list of all pages. Returns the same object if that changes nothing here. */
export function updatePageOrder(row: CarouselRow, order: string[]): CarouselRow {
  const shown = getVisiblePage(row);
  if (!shown) return row;
  const next = restingOn(shown, row.at, order);
  return JSON.stringify(next) === JSON.stringify(row) ? row : next;
}

/** Returns the direction to slide from one page to another; null if either is not in the list. */
export function getSlideDirection(from: string | undefined, to: string, order: string[]): Direction | null {
  const start = order.indexOf(from ?? '');
  const end = order.indexOf(to);
  if (start < 0 || end < 0) return null;
  return end >= start ? 1 : -1;
}
