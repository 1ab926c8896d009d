/** After this much downward movement, a drag belongs to the sheet. */
export const TAKE_OVER_TRAVEL = 4;
const CLOSING_TRAVEL = 60;
/** In layout units per millisecond. */
const CLOSING_SPEED = 0.8;

/** Whether a sheet closes when it is released after this distance, at this downward speed. */
export function dragCloses(travel: number, speed: number): boolean {
  return travel > CLOSING_TRAVEL || speed > CLOSING_SPEED;
}
