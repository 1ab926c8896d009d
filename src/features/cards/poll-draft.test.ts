import { expect, test } from 'vitest';
import type { StagedAttachment } from '@/features/media/picking/staged';
import { finishedPoll, moveAnswer, newAnswer, newPollDraft } from './poll-draft';

const picture = (name: string): StagedAttachment => ({ uri: name, name, mime: 'image/jpeg', kind: 'image' });
const answer = (text: string, image: StagedAttachment | null = null) => ({ ...newAnswer(), text, image });

test('an answer that moves takes its picture along, and one without a text is left out with its own', () => {
  const answers = [
    answer('Чай', picture('tea')),
    answer(' ', picture('lost')),
    answer(' Кофе ', picture('coffee')),
  ];
  const draft = {
    ...newPollDraft(),
    question: ' Что пьём? ',
    description: '  ',
    answers: moveAnswer(answers, 2, 0),
  };
  expect(finishedPoll(draft)).toEqual({
    poll: {
      question: 'Что пьём?',
      description: null,
      options: [
        { text: 'Кофе', hasImage: true },
        { text: 'Чай', hasImage: true },
      ],
      multiple: false,
      showVoters: true,
    },
    images: [picture('coffee'), picture('tea')],
  });
});

test.each([
  ['a question of spaces', '  ', ['Да', 'Нет']],
  ['one answer', 'Идём?', ['Да', ' ']],
])('%s makes no poll', (_what, question, texts) => {
  expect(
    finishedPoll({ ...newPollDraft(), question, answers: texts.map((text) => answer(text)) }),
  ).toBeNull();
});
