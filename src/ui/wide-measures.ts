/** Dimensions shared by every layout, in layout units. */
export const CHAT_CHROME_HEADER_HEIGHT = 69;
export const CHAT_CHROME_FOOTER_HEIGHT = 53;
export const CHAT_LIST_MIN_WIDTH = 340;
export const CHAT_LIST_MAX_WIDTH = 440;
export const CHAT_PANE_MIN_WIDTH = 320;
/** Minimum window width for showing the chat list beside the open chat. */
export const WIDE_LAYOUT_MIN_WIDTH = 700;
/** Minimum window width for opening detail screens as cards over the current screen. */
export const DETAIL_POPUP_MIN_WIDTH = 600;
/** Devices whose shorter side is at least this long may rotate. */
export const TABLET_MIN_SHORT_SIDE = 600;
export const WIDE_RAIL_WIDTH = 68;
export const WIDE_RAIL_MIN_WIDTH = 700;
export const CHAT_LIST_RAIL_MIN_WIDTH = 300;
export const CHAT_LIST_RAIL_MAX_WIDTH = 380;
export const WIDE_FEED_PANEL_WIDTH = 280;

const CHAT_LIST_SHARE = 0.4;
const CHAT_LIST_ABSOLUTE_MAX_WIDTH = 700;
const FEED_PANEL_MIN_WINDOW = 1100;
const FEED_PANEL_GAP = 24;
const FEED_LABELS_MIN_WINDOW = 1500;
const FEED_COLUMN_MIN_WIDTH = 320;
const FEED_COLUMN_MAX_WIDTH = 720;
const FEED_COLUMN_MARGIN = 32;

export function chatListWidth(windowWidth: number): number {
  return Math.round(
    Math.min(CHAT_LIST_MAX_WIDTH, Math.max(CHAT_LIST_MIN_WIDTH, CHAT_LIST_SHARE * windowWidth)),
  );
}

/** Returns the width of the widest chat list that leaves room for a chat beside it. */
export function largestChatListWidth(windowWidth: number): number {
  const rail = windowWidth >= WIDE_RAIL_MIN_WIDTH ? WIDE_RAIL_WIDTH : 0;
  const minWidth = rail > 0 ? CHAT_LIST_RAIL_MIN_WIDTH : CHAT_LIST_MIN_WIDTH;
  return Math.max(minWidth, Math.min(CHAT_LIST_ABSOLUTE_MAX_WIDTH, windowWidth - rail - CHAT_PANE_MIN_WIDTH));
}

export interface WideFeedGeometry {
  /** Width of the side rail, or 0. */
  rail: number;
  /** Whether the side panel is displayed. */
  panel: boolean;
  columnWidth: number;
  /** From the left edge of the window. */
  columnLeft: number;
  /** From the left edge of the feed page, which starts after the rail. */
  panelLeft: number;
  /** Posts have labels beside their action icons. */
  labels: boolean;
}

export function wideFeedGeometry(windowWidth: number, rail: number): WideFeedGeometry {
  const hasPanel = windowWidth >= FEED_PANEL_MIN_WINDOW;
  const panelSpace = hasPanel ? WIDE_FEED_PANEL_WIDTH + FEED_PANEL_GAP : 0;
  const availableWidth = windowWidth - rail - panelSpace;
  const columnWidth = Math.max(
    FEED_COLUMN_MIN_WIDTH,
    Math.min(FEED_COLUMN_MAX_WIDTH, availableWidth - FEED_COLUMN_MARGIN),
  );
  const offset = Math.max(0, Math.round((availableWidth - columnWidth) / 2));
  return {
    rail,
    panel: hasPanel,
    columnWidth,
    columnLeft: rail + offset,
    panelLeft: offset + columnWidth + FEED_PANEL_GAP,
    labels: windowWidth >= FEED_LABELS_MIN_WINDOW,
  };
}
