/** A drag belongs to the sheet after this much downward travel. */
export const TAKE_OVER_TRAVEL = 4;
const CLOSING_TRAVEL = 60;
/** Layout units a millisecond. */
const CLOSING_SPEED = 0.8;

/** Whether a sheet let go after this travel, at this downward speed, closes. */
export function dragCloses(travel: number, speed: number): boolean {
  return travel > CLOSING_TRAVEL || speed > CLOSING_SPEED;
}
