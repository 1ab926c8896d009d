/** Height of the search above the open picker. The caller moves the picker up by this much. */
export const REACTION_SEARCH_BLOCK_HEIGHT = 48;
/** Height of the quick row on its own. */
export const REACTION_ROW_HEIGHT = 56;
/** Width of the quick row, if there is enough space. */
export const REACTION_ROW_WIDTH = 322;

const MIN_GRID_HEIGHT = 160;
const MAX_GRID_HEIGHT = 260;

/** Returns the height of the grid that opens below the quick row, given the free space there. */
export const reactionGridHeight = (availableHeight: number) =>
  Math.min(MAX_GRID_HEIGHT, Math.max(MIN_GRID_HEIGHT, availableHeight));
