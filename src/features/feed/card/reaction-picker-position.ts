import {
  REACTION_ROW_HEIGHT,
  REACTION_ROW_WIDTH,
  REACTION_SEARCH_BLOCK_HEIGHT,
  reactionGridHeight,
} from '@/features/emoji/reactions/picker-measures';

const SIDES = 24;
const EDGE = 8;
const GAP = 10;

interface Room {
  width: number;
  height: number;
  /** System insets above and below. */
  insets: { top: number; bottom: number };
}

/** Places the reactions above the tapped position, or below it if the search would not fit above them. */
export function positionReactionPicker(anchorY: number, { width: windowWidth, height, insets }: Room) {
  const width = Math.min(windowWidth - SIDES, REACTION_ROW_WIDTH);
  const highest = insets.top + REACTION_SEARCH_BLOCK_HEIGHT + EDGE;
  const bottom = height - insets.bottom - EDGE;
  const above = anchorY - GAP - REACTION_ROW_HEIGHT;
  const wanted = above >= highest ? above : anchorY + GAP;
  const top = Math.min(Math.max(wanted, highest), bottom - REACTION_ROW_HEIGHT);
  return {
    place: { left: (windowWidth - width) / 2, top, width },
    gridHeight: reactionGridHeight(bottom - top - REACTION_ROW_HEIGHT),
  };
}
