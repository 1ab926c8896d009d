const KIB = 1024;
const MIB = 1024 ** 2;
const GIB = 1024 ** 3;

/** Rounds halves up; `toFixed` alone would round some of them down. */
const formatDecimal = (value: number, digits: number) =>
  (Math.round(value * 10 ** digits) / 10 ** digits).toFixed(digits).replace('.', ',');

export function formatBytes(bytes: number): string {
  if (bytes < MIB) return `${Math.max(0, Math.round(bytes / KIB))} КБ`;
  return bytes < GIB ? `${formatDecimal(bytes / MIB, 1)} МБ` : `${formatDecimal(bytes / GIB, 2)} ГБ`;
}

/** Returns a category's percentage of the total, or an empty string if it is empty. */
export function formatShare(size: number, total: number): string {
  if (size === 0 || total === 0) return '';
  const percent = (size / total) * 100;
  return percent < 1 ? '<1%' : `${Math.round(percent)}%`;
}

/** Returns the label of the age at which files are deleted; null means never. */
export function formatAge(days: number | null): string {
  if (days === null) return 'Никогда';
  if (days === 30) return '1 месяц';
  if (days === 7) return '1 неделя';
  return `${days} дня`; // 3 days
}

/** Returns the label of a size limit; null means no limit. */
export function formatShortBytes(bytes: number | null): string {
  if (bytes === null) return '∞';
  const gib = bytes / GIB;
  return gib < 1 ? `${Math.round(gib * 1024)} МБ` : `${String(gib).replace('.', ',')} ГБ`;
}
