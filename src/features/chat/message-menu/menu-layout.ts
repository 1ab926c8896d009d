import {
  REACTION_ROW_HEIGHT,
  REACTION_ROW_WIDTH,
  REACTION_SEARCH_BLOCK_HEIGHT,
  reactionGridHeight,
} from '@/features/emoji/reactions/picker-measures';

const SIDE = 12;
const GAP = 8;
const PILL_ROOM = 64;
const CARD_WIDTH = 240;
/** Width of the items if a list of readers can open beside them. */
const NARROW_ITEMS_WIDTH = 196;
const READERS_WIDTH = 184;
const ITEM_HEIGHT = 48;
const FEWEST_ITEMS = 4;
const CARD_PADDING = 16;
/** From this width on, the reactions are aligned with the press. */
const WIDE = 700;

export interface MenuContent {
  items: number;
  /** Height of everything else in the card, above the items. */
  extraHeight: number;
  canReact: boolean;
  hasReaders: boolean;
}

interface MenuSpace {
  width: number;
  /** The card stays between `top` and `bottom`. */
  top: number;
  bottom: number;
  /** Extra height below `bottom`, for windows with hardly any room. */
  spare: number;
}

export interface MenuLayout {
  card: { left: number; top: number; width: number; maxHeight: number };
  /** The card while it shows the readers. */
  wideCard: { left: number; width: number };
  pill: { left: number; top: number; width: number };
  /** How much the pill grows when it shows all reactions. */
  gridHeight: number;
}

/** Places the menu above or below the press, where there is more room, and the reactions above the menu. */
export function layoutMenu(
  press: { x: number | null; y: number | null },
  { items, extraHeight, canReact, hasReaders }: MenuContent,
  space: MenuSpace,
): MenuLayout {
  const { width, top } = space;
  const slots = canReact ? Math.max(items, FEWEST_ITEMS) : items;
  const heightOf = (count: number) => count * ITEM_HEIGHT + CARD_PADDING + extraHeight;
  const wanted = heightOf(slots);
  // In a low window, the items take priority over the composer, and over the header during a search.
  const pillRoom = canReact ? PILL_ROOM : 0;
  const searchRoom = canReact ? REACTION_SEARCH_BLOCK_HEIGHT : 0;
  const isLow = heightOf(FEWEST_ITEMS) > space.bottom - top - pillRoom - searchRoom;
  const highest = top + pillRoom + (isLow ? 0 : searchRoom);
  const bottom = isLow ? space.bottom + space.spare : space.bottom;
  const room = Math.max(0, bottom - highest);
  // A list that ended between two items would look complete.
  const beyondHalfItem = (room - CARD_PADDING - extraHeight - ITEM_HEIGHT / 2) % ITEM_HEIGHT;
  const height = wanted <= room ? wanted : room - Math.max(0, beyondHalfItem);
  const y = press.y ?? (highest + bottom) / 2;
  const isBelow = bottom - y >= height || bottom - y >= y - highest;
  const cardTop = clamp(isBelow ? y + GAP : y - GAP - height, highest, Math.max(highest, bottom - height));

  const pillWidth = Math.min(width - 2 * SIDE, REACTION_ROW_WIDTH);
  const pillLeft =
    width >= WIDE && press.x !== null ? clamp(press.x - pillWidth / 2, SIDE, width - SIDE - pillWidth) : SIDE;
  const centred = (cardWidth: number) => ({
    left: clamp(pillLeft + (pillWidth - cardWidth) / 2, 4, Math.max(4, width - SIDE - cardWidth)),
    width: cardWidth,
  });
  const itemsWidth = Math.min(hasReaders ? NARROW_ITEMS_WIDTH : CARD_WIDTH, width - 2 * SIDE);
  const pillTop = cardTop - PILL_ROOM;
  return {
    card: { ...centred(itemsWidth), top: cardTop, maxHeight: height },
    wideCard: centred(Math.min(NARROW_ITEMS_WIDTH + READERS_WIDTH, width - 2 * SIDE)),
    pill: { left: pillLeft, top: pillTop, width: pillWidth },
    gridHeight: reactionGridHeight(bottom - pillTop - REACTION_ROW_HEIGHT),
  };
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));
