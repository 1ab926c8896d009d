/** The space in view and its neighbours lie side by side; a place never changes while its page is in sight. */
export interface CarouselPage {
  spaceId: string;
  /** In page widths from where the row began. */
  place: number;
}

export interface Carousel {
  pages: CarouselPage[];
  /** The place in view. */
  at: number;
}

export type Direction = 1 | -1;

export const shownSpace = ({ pages, at }: Carousel): string | undefined =>
  pages.find(({ place }) => place === at)?.spaceId;

/** Only the space at `at` and the ones beside it, as the list of spaces has them. */
function restingOn(spaceId: string, at: number, spaceIds: string[]): Carousel {
  const index = spaceIds.indexOf(spaceId);
  const pages = [-1, 0, 1].flatMap((step) => {
    const neighbour = step === 0 ? spaceId : index < 0 ? undefined : spaceIds[index + step];
    return neighbour ? [{ spaceId: neighbour, place: at + step }] : [];
  });
  return { pages, at };
}

export const carouselAround = (spaceId: string, spaceIds: string[]): Carousel =>
  restingOn(spaceId, 0, spaceIds);

/** Lays a space beside the one in view, so that the row can slide to it. */
export function withNext(carousel: Carousel, spaceId: string, direction: Direction): Carousel {
  const place = carousel.at + direction;
  const others = carousel.pages.filter((page) => page.place !== place && page.spaceId !== spaceId);
  return { ...carousel, pages: [...others, { spaceId, place }] };
}

/** After a slide: its target is in view now. */
export function advanced(carousel: Carousel, direction: Direction, spaceIds: string[]): Carousel {
  const at = carousel.at + direction;
  const target = carousel.pages.find(({ place }) => place === at);
  return target ? restingOn(target.spaceId, at, spaceIds) : carousel;
}

/** The list of spaces has changed. Stays the same object when that changes nothing here. */
export function refilled(carousel: Carousel, spaceIds: string[]): Carousel {
  const shown = shownSpace(carousel);
  if (!shown) return carousel;
  const next = restingOn(shown, carousel.at, spaceIds);
  return JSON.stringify(next) === JSON.stringify(carousel) ? carousel : next;
}

/** Which way to slide from one space to another; null when one of them is not in the list. */
export function directionTo(from: string | undefined, to: string, spaceIds: string[]): Direction | null {
  const start = spaceIds.indexOf(from ?? '');
  const end = spaceIds.indexOf(to);
  if (start < 0 || end < 0) return null;
  return end >= start ? 1 : -1;
}
