/** A looping wheel repeats its options this many times, and rests in the middle copy. */
const COPIES = 9;

export interface Wheel {
  /** Number of options. */
  size: number;
  loop: boolean;
}

export const rowCount = ({ size, loop }: Wheel) => (loop ? COPIES * size : size);
/** The first row of the middle copy. */
export const baseRow = ({ size, loop }: Wheel) => (loop ? ((COPIES - 1) / 2) * size : 0);
/** Returns the option of a row, even for rows before the first one. */
export const optionAt = ({ size }: Wheel, row: number) => ((row % size) + size) % size;

/**
 * Returns where a wheel has come to rest. `jumpTo` is the same option in the middle copy, if the wheel has
 * left that copy and is not moving.
 */
export function snapToOption(wheel: Wheel, scrolledRows: number, isAtRest: boolean) {
  const row = Math.min(rowCount(wheel) - 1, Math.max(0, Math.round(scrolledRows)));
  const option = optionAt(wheel, row);
  const base = baseRow(wheel);
  const isOutsideMiddle = wheel.loop && isAtRest && Math.abs(row - base) >= wheel.size;
  return {
    row: isOutsideMiddle ? base + option : row,
    option,
    jumpTo: isOutsideMiddle ? base + option : null,
  };
}

/**
 * Returns the row to scroll to for an option that was selected elsewhere. A looping wheel turns in the
 * shorter direction, but first jumps (`jumpTo`) to the middle copy if that is far away.
 */
export function findRowOfOption(wheel: Wheel, shownRow: number | null, option: number) {
  const base = baseRow(wheel);
  if (!wheel.loop) return { row: option, jumpTo: null, needsScroll: option !== shownRow };

  let row = shownRow ?? base + option;
  const shown = optionAt(wheel, row);
  if (shown === option) return { row, jumpTo: null, needsScroll: false };
  const jumpTo = Math.abs(row - base) > 2 * wheel.size ? base + shown : null;
  row = jumpTo ?? row;
  let distance = option - shown;
  if (distance > wheel.size / 2) distance -= wheel.size;
  else if (distance < -wheel.size / 2) distance += wheel.size;
  return { row: row + distance, jumpTo, needsScroll: true };
}
