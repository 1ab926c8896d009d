import { expect, test } from 'vitest';
import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { buildPoll, moveAnswer, newAnswer, newPollDraft } from './poll-draft';

const createImage = (name: string): StagedAttachment => ({
  uri: name,
  name,
  mime: 'image/jpeg',
  kind: 'image',
});
const createAnswer = (text: string, image: StagedAttachment | null = null) => ({
  ...newAnswer(),
  text,
  image,
});

test('a moved answer keeps its image, and an answer without text is dropped with its image', () => {
  const answers = [
    createAnswer('Чай', createImage('tea')),
    createAnswer(' ', createImage('lost')),
    createAnswer(' Кофе ', createImage('coffee')),
  ];
  const draft = {
    ...newPollDraft(),
    question: ' Что пьём? ',
    description: '  ',
    answers: moveAnswer(answers, 2, 0),
  };
  expect(buildPoll(draft)).toEqual({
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
    images: [createImage('coffee'), createImage('tea')],
  });
});

test.each([
  ['a blank question', '  ', ['Да', 'Нет']],
  ['one answer', 'Идём?', ['Да', ' ']],
])('%s is not enough for a poll', (_what, question, texts) => {
  expect(
    buildPoll({ ...newPollDraft(), question, answers: texts.map((text) => createAnswer(text)) }),
  ).toBeNull();
});
