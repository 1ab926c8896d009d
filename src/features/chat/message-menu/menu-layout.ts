import {
  REACTION_ROW_HEIGHT,
  REACTION_ROW_WIDTH,
  REACTION_SEARCH_BLOCK_HEIGHT,
  reactionGridHeight,
} from '@/features/emoji/reactions/picker-measures';

const SIDE_MARGIN = 12;
/** A card wider than the reactions can extend this close to the edge of the window. */
const MIN_LEFT = 4;
const GAP = 8;
const PILL_SPACE = 64;
const CARD_WIDTH = 240;
/** Width of the items if a list of readers can open beside them. */
const NARROW_ITEMS_WIDTH = 196;
const READERS_WIDTH = 184;
const ITEM_HEIGHT = 48;
/** Below the reactions, space is reserved for this many items, even if there are fewer. */
const MIN_ITEMS = 4;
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
  /** The reactions above the card. */
  pill: { left: number; top: number; width: number };
  /** How much the pill grows when it shows all reactions. */
  gridHeight: number;
}

/** Places the menu above or below the press, where there is more room, and the reactions above the menu. */
export function layoutMenu(
  press: { x: number | null; y: number | null },
  content: MenuContent,
  space: MenuSpace,
): MenuLayout {
  const { width } = space;
  const { cardTop, maxHeight, bottom } = layoutVertically(press.y, content, space);
  const pillWidth = Math.min(width - 2 * SIDE_MARGIN, REACTION_ROW_WIDTH);
  const pillLeft =
    width >= WIDE && press.x !== null
      ? clamp(press.x - pillWidth / 2, SIDE_MARGIN, width - SIDE_MARGIN - pillWidth)
      : SIDE_MARGIN;
  const centreBelowPill = (cardWidth: number) => ({
    left: clamp(
      pillLeft + (pillWidth - cardWidth) / 2,
      MIN_LEFT,
      Math.max(MIN_LEFT, width - SIDE_MARGIN - cardWidth),
    ),
    width: cardWidth,
  });
  const itemsWidth = Math.min(content.hasReaders ? NARROW_ITEMS_WIDTH : CARD_WIDTH, width - 2 * SIDE_MARGIN);
  const pillTop = cardTop - PILL_SPACE;
  return {
    card: { ...centreBelowPill(itemsWidth), top: cardTop, maxHeight },
    wideCard: centreBelowPill(Math.min(NARROW_ITEMS_WIDTH + READERS_WIDTH, width - 2 * SIDE_MARGIN)),
    pill: { left: pillLeft, top: pillTop, width: pillWidth },
    gridHeight: reactionGridHeight(bottom - pillTop - REACTION_ROW_HEIGHT),
  };
}

/** Returns where the card starts, and `bottom`, the end of the space that the menu can use. */
function layoutVertically(
  pressY: number | null,
  { items, extraHeight, canReact }: MenuContent,
  { top, bottom: preferredBottom, spare }: MenuSpace,
) {
  const getCardHeight = (count: number) => count * ITEM_HEIGHT + CARD_PADDING + extraHeight;
  const fullHeight = getCardHeight(canReact ? Math.max(items, MIN_ITEMS) : items);
  // In a low window, the items take priority over the composer, and over the header during a search.
  const pillSpace = canReact ? PILL_SPACE : 0;
  const searchSpace = canReact ? REACTION_SEARCH_BLOCK_HEIGHT : 0;
  const isCramped = getCardHeight(MIN_ITEMS) > preferredBottom - top - pillSpace - searchSpace;
  const minTop = top + pillSpace + (isCramped ? 0 : searchSpace);
  const bottom = isCramped ? preferredBottom + spare : preferredBottom;
  const availableHeight = Math.max(0, bottom - minTop);
  // A menu that scrolls ends in the middle of an item: between two items, it would look complete.
  const excess = (availableHeight - CARD_PADDING - extraHeight - ITEM_HEIGHT / 2) % ITEM_HEIGHT;
  const maxHeight = fullHeight <= availableHeight ? fullHeight : availableHeight - Math.max(0, excess);
  const y = pressY ?? (minTop + bottom) / 2;
  const isBelow = bottom - y >= maxHeight || bottom - y >= y - minTop;
  const preferredTop = isBelow ? y + GAP : y - GAP - maxHeight;
  const cardTop = clamp(preferredTop, minTop, Math.max(minTop, bottom - maxHeight));
  return { cardTop, maxHeight, bottom };
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value));
