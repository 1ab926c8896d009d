/** After this much downward movement, a drag belongs to the sheet. */
export const SHEET_DRAG_THRESHOLD = 4;
const CLOSING_TRAVEL = 60;
/** In layout units per millisecond. */
const CLOSING_SPEED = 0.8;

/** Whether a sheet closes when it is released after this distance, at this downward speed. */
export function shouldCloseSheet(travel: number, speed: number): boolean {
  return travel > CLOSING_TRAVEL || speed > CLOSING_SPEED;
}
