import { pluralWord } from '@/model/plural';

/** Videos count as photos. */
export function formatSelectionTitle(count: number): string {
  if (count === 0) return 'Галерея';
  const form = pluralWord(count, 'Выбрана # фотография', 'Выбраны # фотографии', 'Выбрано # фотографий');
  return form.replace('#', String(count));
}

/** Formats a duration as "1:05", or as "1:02:05" from one hour on. */
export function formatVideoDuration(seconds: number): string {
  const fields = [Math.floor(seconds / 60) % 60, seconds % 60];
  if (seconds >= 3600) fields.unshift(Math.floor(seconds / 3600));
  return fields.map((field, index) => (index ? String(field).padStart(2, '0') : field)).join(':');
}
