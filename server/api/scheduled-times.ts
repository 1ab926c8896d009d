/** The schedule of a repeated message. */
export interface Repeat {
  repeatEvery: number | null;
  repeatUnit: 'DAY' | 'WEEK' | 'MONTH' | null;
  /** Total number of postings. */
  repeatCount: number | null;
  repeatUntil: string | null;
}

/** Returns the first time after `after` in the series that started at `firstAt`, or null if it has ended. */
export function getNextTime(firstAt: string, repeat: Repeat, sentCount: number, after: string) {
  const { repeatEvery, repeatUnit, repeatCount, repeatUntil } = repeat;
  if (!repeatEvery || !repeatUnit || (repeatCount !== null && sentCount >= repeatCount)) return null;
  for (let index = 1; ; index += 1) {
    const time = addToDate(firstAt, index * repeatEvery, repeatUnit);
    if (repeatUntil && time > repeatUntil) return null;
    if (time > after) return time;
  }
}

const UTC_OFFSET = /[+-]\d\d:\d\d$/;

/** Uses the writer's local calendar. A month later is the same day, or the last day of the month. */
function addToDate(from: string, count: number, unit: 'DAY' | 'WEEK' | 'MONTH') {
  const date = new Date(from.replace(UTC_OFFSET, 'Z'));
  const utcOffsetMs = date.getTime() - Date.parse(from);
  const day = date.getUTCDate();
  if (unit === 'MONTH') {
    date.setUTCDate(1);
    date.setUTCMonth(date.getUTCMonth() + count + 1, 0); // day 0 is the last day of the month before
    date.setUTCDate(Math.min(day, date.getUTCDate()));
  } else {
    date.setUTCDate(day + count * (unit === 'WEEK' ? 7 : 1));
  }
  return new Date(date.getTime() - utcOffsetMs).toISOString();
}
