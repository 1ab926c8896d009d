/** The default page size of history requests, and the size of a local tail. */
export const HISTORY_PAGE_SIZE = 40;
export const HISTORY_PAGE_MAX = 100;
/** Newer messages shown below the message a window is built around. */
export const JUMP_CONTEXT_BELOW = 15;
export const JUMP_CONTEXT_ABOVE = 20;
export const GAP_FILL_MAX_PAGES = 6;
