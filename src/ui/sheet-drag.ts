/** After this much downward movement, a drag belongs to the sheet. */
export const SHEET_DRAG_THRESHOLD = 4;
const CLOSE_DISTANCE = 60;
/** In layout units per millisecond. */
const CLOSE_SPEED = 0.8;

/** Returns whether a sheet closes when it is released after this distance, at this downward speed. */
export function shouldCloseSheet(distance: number, speed: number): boolean {
  return distance > CLOSE_DISTANCE || speed > CLOSE_SPEED;
}
