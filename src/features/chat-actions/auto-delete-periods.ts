import { DAY_SECONDS } from '@/model/auto-delete-labels';
import { pluralWord } from '@/model/plural';

/** Smallest first. */
const UNITS = [
  { seconds: DAY_SECONDS, max: 365, forms: ['день', 'дня', 'дней'] },
  { seconds: 7 * DAY_SECONDS, max: 52, forms: ['неделя', 'недели', 'недель'] },
  { seconds: 30 * DAY_SECONDS, max: 12, forms: ['месяц', 'месяца', 'месяцев'] },
] as const;

export interface Period {
  count: number;
  /** In seconds. */
  unit: number;
}

const getMaxCount = (unit: number) => UNITS.find(({ seconds }) => seconds === unit)?.max ?? 1;

/** Expresses a period in the largest unit that divides it; other periods are rounded to days. */
export function toPeriod(seconds: number | null): Period {
  if (!seconds) return { count: 1, unit: DAY_SECONDS };
  const exact = UNITS.findLast((unit) => seconds % unit.seconds === 0 && seconds / unit.seconds <= unit.max);
  if (exact) return { count: seconds / exact.seconds, unit: exact.seconds };
  const days = Math.round(seconds / DAY_SECONDS);
  return { count: Math.min(Math.max(days, 1), getMaxCount(DAY_SECONDS)), unit: DAY_SECONDS };
}

export const convertToUnit = ({ count }: Period, unit: number): Period => ({
  count: Math.min(count, getMaxCount(unit)),
  unit,
});

export const buildCountOptions = (unit: number) =>
  Array.from({ length: getMaxCount(unit) }, (_, index) => ({ value: index + 1, label: String(index + 1) }));

/** Labels are inflected to match the count. */
export const buildUnitOptions = (count: number) =>
  UNITS.map(({ seconds, forms: [one, few, many] }) => ({
    value: seconds,
    label: pluralWord(count, one, few, many),
  }));
