export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export const POPUP_HEIGHT = 300;
const WIDTH = 310;
const MARGIN = 8;

/** Positions the popup below its row if there is room, otherwise above, at the right end of the row. */
export function getPopupPosition(
  row: Box,
  window: { width: number; height: number },
  insets: { top: number; bottom: number },
) {
  const width = Math.min(WIDTH, window.width - 2 * MARGIN);
  const leftInRow = row.x + row.width - width - MARGIN;
  const maxLeft = window.width - width - MARGIN;
  const topBelowRow = row.y + row.height;
  const topAboveRow = row.y - POPUP_HEIGHT;
  const minTop = insets.top + MARGIN;
  const maxTop = window.height - insets.bottom - MARGIN - POPUP_HEIGHT;
  const fitsBelowRow = topBelowRow <= maxTop;
  return {
    width,
    left: Math.max(MARGIN, Math.min(leftInRow, maxLeft)),
    // A window that was rotated in the meantime may end above the row.
    top: fitsBelowRow ? topBelowRow : Math.max(minTop, Math.min(topAboveRow, maxTop)),
  };
}
