/** The page in view and its neighbours lie side by side; a place never changes while its page is in sight. */
export interface CarouselPage {
  id: string;
  /** In page widths from where the row began. */
  place: number;
}

export interface CarouselRow {
  pages: CarouselPage[];
  /** The place in view. */
  at: number;
}

export type Direction = 1 | -1;

export const shownPage = ({ pages, at }: CarouselRow): string | undefined =>
  pages.find(({ place }) => place === at)?.id;

/** Only the page at `at` and the ones beside it, as the list of all pages has them. */
function restingOn(id: string, at: number, order: string[]): CarouselRow {
  const index = order.indexOf(id);
  const pages = [-1, 0, 1].flatMap((step) => {
    const neighbour = step === 0 ? id : index < 0 ? undefined : order[index + step];
    return neighbour ? [{ id: neighbour, place: at + step }] : [];
  });
  return { pages, at };
}

export const rowAround = (id: string, order: string[]): CarouselRow => restingOn(id, 0, order);

/** Lays a page beside the one in view, so that the row can slide to it. */
export function withNext(row: CarouselRow, id: string, direction: Direction): CarouselRow {
  const place = row.at + direction;
  const others = row.pages.filter((page) => page.place !== place && page.id !== id);
  // In their order: browsers forget where a list stands whose element they move.
  return { ...row, pages: [...others, { id, place }].sort((a, b) => a.place - b.place) };
}

/** After a slide: its target is in view now. */
export function advanced(row: CarouselRow, direction: Direction, order: string[]): CarouselRow {
  const at = row.at + direction;
  const target = row.pages.find(({ place }) => place === at);
  return target ? restingOn(target.id, at, order) : row;
}

/** The list of all pages has changed. Stays the same object when that changes nothing here. */
export function refilled(row: CarouselRow, order: string[]): CarouselRow {
  const shown = shownPage(row);
  if (!shown) return row;
  const next = restingOn(shown, row.at, order);
  return JSON.stringify(next) === JSON.stringify(row) ? row : next;
}

/** Which way to slide from one page to another; null when one of them is not in the list. */
export function directionTo(from: string | undefined, to: string, order: string[]): Direction | null {
  const start = order.indexOf(from ?? '');
  const end = order.indexOf(to);
  if (start < 0 || end < 0) return null;
  return end >= start ? 1 : -1;
}
