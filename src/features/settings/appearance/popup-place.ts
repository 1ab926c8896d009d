export interface Box {
  x: number;
  y: number;
  width: number;
  height: number;
}

export const POPUP_HEIGHT = 300;
const WIDTH = 310;
const MARGIN = 8;

/** Below the row that opens it where there is room, else above; at the row's right end. */
export function popupPlace(
  row: Box,
  window: { width: number; height: number },
  insets: { top: number; bottom: number },
) {
  const width = Math.min(WIDTH, window.width - 2 * MARGIN);
  const rowEnd = row.y + row.height;
  const lowest = window.height - insets.bottom - MARGIN - POPUP_HEIGHT;
  return {
    width,
    left: Math.max(MARGIN, Math.min(row.x + row.width - width - MARGIN, window.width - width - MARGIN)),
    // A window that was turned meanwhile may end above the row.
    top: rowEnd <= lowest ? rowEnd : Math.max(insets.top + MARGIN, Math.min(row.y - POPUP_HEIGHT, lowest)),
  };
}
