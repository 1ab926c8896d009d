import { pluralWord } from './plural';

export const deletionTitle = (count: number): string =>
  count === 1
    ? 'Удалить сообщение?'
    : `Удалить ${count} ${pluralWord(count, 'сообщение', 'сообщения', 'сообщений')}?`;

/** Own messages go for everybody. */
export function deletionMessage({ own, others }: { own: boolean; others: boolean }): string | undefined {
  if (!others) return undefined;
  return own
    ? 'Ваши сообщения удалятся у всех, чужие — только у вас.'
    : 'Сообщения исчезнут только у вас — у собеседника они останутся.';
}
