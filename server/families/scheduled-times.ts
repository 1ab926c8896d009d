/** When a repeated message goes out again. */
export interface Repeat {
  repeatEvery: number | null;
  repeatUnit: 'DAY' | 'WEEK' | 'MONTH' | null;
  /** Postings in all. */
  repeatCount: number | null;
  repeatUntil: string | null;
}

const DAY_MS = 24 * 60 * 60_000;

/** The first time after `now` in the series that began at `firstAt`; null when it has ended. */
export function nextTime(firstAt: string, repeat: Repeat, sentCount: number, now: string) {
  const { repeatEvery, repeatUnit, repeatCount, repeatUntil } = repeat;
  if (!repeatEvery || !repeatUnit || (repeatCount !== null && sentCount >= repeatCount)) return null;
  for (let index = 1; ; index += 1) {
    const time = add(firstAt, index * repeatEvery, repeatUnit);
    if (repeatUntil && time > repeatUntil) return null;
    if (time > now) return time;
  }
}

const OFFSET = /([+-])(\d\d):(\d\d)$/;

/** A month later is the same day, or the month's last, where the writer was. */
function add(from: string, count: number, unit: 'DAY' | 'WEEK' | 'MONTH') {
  const [, sign, hours, minutes] = OFFSET.exec(from) ?? [];
  const offset = Number(`${sign ?? '+'}${Number(hours ?? 0) * 60 + Number(minutes ?? 0)}`) * 60_000;
  const date = new Date(Date.parse(from) + offset);
  if (unit !== 'MONTH')
    return new Date(date.getTime() - offset + count * (unit === 'WEEK' ? 7 : 1) * DAY_MS).toISOString();
  const day = date.getUTCDate();
  date.setUTCDate(1);
  date.setUTCMonth(date.getUTCMonth() + count + 1, 0);
  date.setUTCDate(Math.min(day, date.getUTCDate()));
  return new Date(date.getTime() - offset).toISOString();
}
