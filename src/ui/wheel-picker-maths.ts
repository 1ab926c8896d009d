/** A looping wheel repeats its options this many times, and rests in the middle copy. */
const COPIES = 9;

export interface Wheel {
  /** Number of options. */
  size: number;
  loop: boolean;
}

export const rowCount = ({ size, loop }: Wheel) => (loop ? COPIES * size : size);
/** Returns the first row of the middle copy. */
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
  const isOutsideMiddle = wheel.loop && Math.abs(row - base) >= wheel.size;
  const jumpTo = isOutsideMiddle && isAtRest ? base + option : null;
  return { row: jumpTo ?? row, option, jumpTo };
}

/**
 * Returns the row to scroll to for an option that was selected elsewhere. A looping wheel turns in the
 * shorter direction, but first jumps (`jumpTo`) to the middle copy if that is far away.
 */
export function findRowOfOption(wheel: Wheel, shownRow: number | null, option: number) {
  const base = baseRow(wheel);
  if (!wheel.loop) return { row: option, jumpTo: null, needsScroll: option !== shownRow };

  const currentRow = shownRow ?? base + option;
  const currentOption = optionAt(wheel, currentRow);
  if (currentOption === option) return { row: currentRow, jumpTo: null, needsScroll: false };
  const isFarFromMiddle = Math.abs(currentRow - base) > 2 * wheel.size;
  const jumpTo = isFarFromMiddle ? base + currentOption : null;
  let distance = option - currentOption;
  if (distance > wheel.size / 2) distance -= wheel.size;
  else if (distance < -wheel.size / 2) distance += wheel.size;
  return { row: (jumpTo ?? currentRow) + distance, jumpTo, needsScroll: true };
}
