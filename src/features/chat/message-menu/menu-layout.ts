const SIDE = 12;
const GAP = 8;
const PILL_ROOM = 64;
const PILL_WIDTH = 322;
const CARD_WIDTH = 240;
const ITEM_HEIGHT = 48;
const CARD_PADDING = 16;

interface MenuSpace {
  width: number;
  /** The card stays between these. */
  top: number;
  bottom: number;
}

export interface MenuLayout {
  card: { left: number; top: number; width: number; maxHeight: number };
  pill: { left: number; top: number; width: number };
}

/** Puts the menu beside the press, where there is more room, and the reactions above it. */
export function layoutMenu(
  press: { x: number | null; y: number | null },
  items: number,
  canReact: boolean,
  { width, top, bottom }: MenuSpace,
): MenuLayout {
  const highest = top + (canReact ? PILL_ROOM : 0);
  const height = Math.min(items * ITEM_HEIGHT + CARD_PADDING, Math.max(0, bottom - highest));
  const y = press.y ?? (highest + bottom) / 2;
  const below = bottom - y >= height || bottom - y >= y - highest;
  const wanted = below ? y + GAP : y - GAP - height;
  const cardTop = clamp(wanted, highest, Math.max(highest, bottom - height));

  const pillWidth = Math.min(width - 2 * SIDE, PILL_WIDTH);
  const centre = press.x ?? width / 2;
  const pillLeft = clamp(centre - pillWidth / 2, SIDE, Math.max(SIDE, width - SIDE - pillWidth));
  const cardWidth = Math.min(width - 2 * SIDE, CARD_WIDTH);
  return {
    card: { left: pillLeft + (pillWidth - cardWidth) / 2, top: cardTop, width: cardWidth, maxHeight: height },
    pill: { left: pillLeft, top: cardTop - PILL_ROOM, width: pillWidth },
  };
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));
