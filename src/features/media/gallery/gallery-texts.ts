import { pluralWord } from '@/model/plural';

/** Videos count as photos. */
export function formatSelectionTitle(count: number): string {
  if (count === 0) return 'Галерея';
  const form = pluralWord(count, 'Выбрана # фотография', 'Выбраны # фотографии', 'Выбрано # фотографий');
  return form.replace('#', String(count));
}

/** Formats a duration as "1:05", or as "1:02:05" from one hour on. */
export function formatVideoDuration(seconds: number): string {
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor(seconds / 60) % 60;
  const paddedSeconds = String(seconds % 60).padStart(2, '0');
  return hours > 0
    ? `${hours}:${String(minutes).padStart(2, '0')}:${paddedSeconds}`
    : `${minutes}:${paddedSeconds}`;
}
