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
  const rowEnd = row.y + row.height;
  const maxTop = window.height - insets.bottom - MARGIN - POPUP_HEIGHT;
  return {
    width,
    left: Math.max(MARGIN, Math.min(row.x + row.width - width - MARGIN, window.width - width - MARGIN)),
    // A window that was rotated in the meantime may end above the row.
    top: rowEnd <= maxTop ? rowEnd : Math.max(insets.top + MARGIN, Math.min(row.y - POPUP_HEIGHT, maxTop)),
  };
}
