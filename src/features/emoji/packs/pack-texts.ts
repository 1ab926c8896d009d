import { pluralWord } from '@/model/plural';
import { appAlert } from '@/store/alert-store';

export const stickerCountText = (count: number): string =>
  `${count} ${pluralWord(count, 'стикер', 'стикера', 'стикеров')}`;

export function alertPackChangeFailed() {
  appAlert('Не получилось', 'Проверьте соединение и попробуйте ещё раз');
}
