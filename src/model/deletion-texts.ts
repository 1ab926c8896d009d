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
  includesOwn: boolean;
  includesOthers: boolean;
  isGroup: boolean;
}

/** The user's own messages are deleted for everyone. */
export function deletionMessage({ includesOwn, includesOthers, isGroup }: DeletionScope): string | undefined {
  if (!includesOthers) return undefined;
  return includesOwn
    ? 'Ваши сообщения удалятся у всех, чужие — только у вас.'
    : `Сообщения исчезнут только у вас — у ${isGroup ? 'других' : 'собеседника'} они останутся.`;
}
