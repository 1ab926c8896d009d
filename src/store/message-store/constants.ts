/** The default page of every history request, and the size of a local tail. */
export const HISTORY_PAGE_SIZE = 40;
export const HISTORY_PAGE_MAX = 100;
/** Newer messages shown below the message a window is built around. */
export const JUMP_CONTEXT_BELOW = 15;
export const JUMP_CONTEXT_ABOVE = 20;
/** A slow server keeps nobody from the messages that are on the device. */
export const UNREAD_ANCHOR_WAIT_MS = 3000;
export const UNREAD_SCAN_LIMIT = 800;
/** Requests that an opening chat makes for its first unread message. */
export const UNREAD_PAGES_MAX = 5;
export const GAP_FILL_MAX_PAGES = 6;
export const PREFETCH_MAX_ROWS = 300;
/** So many of the chats opened last keep their timelines in memory. */
export const RETAINED_TIMELINES = 8;
export const SNAPSHOT_RECENT_CHATS = 30;
export const SNAPSHOT_REFRESH_DELAY_MS = 600;
export const SNAPSHOT_REFRESH_PAUSE_MS = 30;
export const UNREAD_REFRESH_DELAY_MS = 400;
export const LIST_REPAINT_DELAY_MS = 100;
