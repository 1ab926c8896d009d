import { AccountChangedError } from '@/core/current-account';
import { pluralWord } from '@/model/plural';
import { appAlert } from '@/store/alert-store';

export const stickerCountText = (count: number): string =>
  `${count} ${pluralWord(count, 'стикер', 'стикера', 'стикеров')}`;

export function alertPackChangeFailed(error: unknown) {
  if (error instanceof AccountChangedError) return;
  appAlert('Не получилось', 'Проверьте соединение и попробуйте ещё раз');
}
