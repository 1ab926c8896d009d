/** The search over the open picker; who shows the picker moves it up by this much. */
export const REACTION_SEARCH_BLOCK_HEIGHT = 48;
/** The quick row while it stands alone. */
export const REACTION_ROW_HEIGHT = 56;
/** Of the quick row, where there is so much room. */
export const REACTION_ROW_WIDTH = 322;

/** Of the grid that opens below the quick row, given what is free there. */
export const reactionGridHeight = (room: number) => Math.min(260, Math.max(160, room));
