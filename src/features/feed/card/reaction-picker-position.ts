import {
  REACTION_ROW_HEIGHT,
  REACTION_ROW_WIDTH,
  REACTION_SEARCH_BLOCK_HEIGHT,
  reactionGridHeight,
} from '@/features/emoji/reactions/picker-measures';

const HORIZONTAL_MARGINS = 24;
const EDGE_MARGIN = 8;
const GAP = 10;

interface Viewport {
  width: number;
  height: number;
  /** System insets above and below. */
  insets: { top: number; bottom: number };
}

/** Places the reactions above the tapped position, or below it if the search would not fit above them. */
export function positionReactionPicker(anchorY: number, { width: windowWidth, height, insets }: Viewport) {
  const width = Math.min(windowWidth - HORIZONTAL_MARGINS, REACTION_ROW_WIDTH);
  const minTop = insets.top + REACTION_SEARCH_BLOCK_HEIGHT + EDGE_MARGIN;
  const bottom = height - insets.bottom - EDGE_MARGIN;
  const above = anchorY - GAP - REACTION_ROW_HEIGHT;
  const preferredTop = above >= minTop ? above : anchorY + GAP;
  const top = Math.min(Math.max(preferredTop, minTop), bottom - REACTION_ROW_HEIGHT);
  return {
    position: { left: (windowWidth - width) / 2, top, width },
    gridHeight: reactionGridHeight(bottom - top - REACTION_ROW_HEIGHT),
  };
}
