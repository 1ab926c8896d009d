import type { Poll } from '@/model/contents/poll';
import { pluralWord } from '@/model/plural';
import type { PollResults } from '@/model/poll-results';

export const votesText = (count: number) => `${count} ${pluralWord(count, 'голос', 'голоса', 'голосов')}`;

export function pollKindText({ multiple, showVoters }: Poll, { closed }: PollResults): string {
  if (closed) return 'Опрос завершён';
  return `${showVoters ? 'Опрос' : 'Анонимный опрос'}${multiple ? ' · несколько ответов' : ''}`;
}
