import type { StagedAttachment } from '@/features/media/picking/staged-files';
import { POLL_MAX_OPTIONS, POLL_MIN_OPTIONS, type Poll } from '@/model/contents/poll';

/** Answer row of the poll editor. */
export interface PollAnswer {
  id: number;
  text: string;
  image: StagedAttachment | null;
}

export interface PollDraft {
  question: string;
  description: string;
  answers: PollAnswer[];
  isAnonymous: boolean;
  multiple: boolean;
}

let lastId = 0;

export function newAnswer(): PollAnswer {
  lastId += 1;
  return { id: lastId, text: '', image: null };
}

export const newPollDraft = (): PollDraft => ({
  question: '',
  description: '',
  answers: Array.from({ length: POLL_MIN_OPTIONS }, newAnswer),
  isAnonymous: false,
  multiple: false,
});

export function moveAnswer(answers: PollAnswer[], from: number, to: number): PollAnswer[] {
  const moved = [...answers];
  moved.splice(to, 0, ...moved.splice(from, 1));
  return moved;
}

/**
 * Returns null if the question or a second answer is missing. `images` are in the order of the options that
 * have one.
 */
export function buildPoll(draft: PollDraft): { poll: Poll; images: StagedAttachment[] } | null {
  const question = draft.question.trim();
  const answers = draft.answers.filter(({ text }) => text.trim());
  if (!question || answers.length < POLL_MIN_OPTIONS) return null;
  return {
    poll: {
      question,
      description: draft.description.trim() || null,
      options: answers.map(({ text, image }) => ({ text: text.trim(), ...(image && { hasImage: true }) })),
      multiple: draft.multiple,
      showVoters: !draft.isAnonymous,
    },
    images: answers.flatMap(({ image }) => image ?? []),
  };
}

export function answersLeftText({ length }: PollAnswer[]): string {
  const remaining = POLL_MAX_OPTIONS - length;
  return remaining > 0
    ? `Можно добавить ещё ${remaining} вариантов ответа.`
    : `Это максимум — ${POLL_MAX_OPTIONS} вариантов.`;
}
