import { pluralizeFiles } from './contents/attachments';
import { pluralWord } from './plural';

export const deletionTitle = (count: number): string =>
  count === 1
    ? 'Удалить сообщение?'
    : `Удалить ${count} ${pluralWord(count, 'сообщение', 'сообщения', 'сообщений')}?`;

/** For deleting only files, whatever else their messages contain. */
export function filesDeletionTitle(count: number, arePhotos: boolean): string {
  if (arePhotos) return count === 1 ? 'Удалить фото?' : `Удалить ${count} фото?`;
  return count === 1 ? 'Удалить файл?' : `Удалить ${count} ${pluralizeFiles(count)}?`;
}

interface DeletionScope {
  own: boolean;
  others: boolean;
  inGroup: boolean;
}

/** The user's own messages are deleted for everyone. */
export function deletionMessage({ own, others, inGroup }: DeletionScope): string | undefined {
  if (!others) return undefined;
  return own
    ? 'Ваши сообщения удалятся у всех, чужие — только у вас.'
    : `Сообщения исчезнут только у вас — у ${inGroup ? 'других' : 'собеседника'} они останутся.`;
}
