/** The search over the open picker; who shows the picker moves it up by this much. */
export const REACTION_SEARCH_BLOCK_HEIGHT = 48;
/** The quick row while it stands alone. */
export const REACTION_ROW_HEIGHT = 56;
