import { type MessageAttachment, parseAttachment } from './attachments';
import type { TaggedKind } from './kind';
import { asLabel, asList, asNonEmptyText, asObject, parseTagged } from './values';

export interface PollOption {
  text: string;
  image?: MessageAttachment;
  /** The option has an image that is not uploaded yet. */
  hasImage?: boolean;
}

export interface Poll {
  question: string;
  description: string | null;
  options: PollOption[];
  multiple: boolean;
  showVoters: boolean;
}

export const POLL_MIN_OPTIONS = 2;
export const POLL_MAX_OPTIONS = 12;

const TAG = ' POLL1 ';

export const pollKind: TaggedKind<Poll> = {
  tag: TAG,
  parse(text) {
    const value = parsePollMessage(text);
    return value && { caption: `📊 ${value.question}`, value };
  },
  encode: encodePollMessage,
  notification: ({ value }) => ({ title: `Опрос: ${value.question}`, body: value.description }),
  can: { edit: false, quote: true, forward: true, copy: false },
};

export function encodePollMessage({ question, description, options, multiple, showVoters }: Poll): string {
  return (
    TAG +
    JSON.stringify({
      q: question,
      d: description ?? undefined,
      o: options.map(({ text, image, hasImage }) => ({ t: text, i: image, h: hasImage ? 1 : undefined })),
      m: multiple ? 1 : 0,
      n: showVoters ? 1 : 0,
    })
  );
}

export function parsePollMessage(text: string | null | undefined): Poll | null {
  const poll = parseTagged(text, TAG);
  const question = asLabel(poll?.q);
  if (!poll || !question || !Array.isArray(poll.o)) return null;
  return {
    question,
    description: asNonEmptyText(poll.d) ? asLabel(poll.d)! : null,
    options: asList(poll.o).flatMap((value): PollOption[] => {
      const option = asObject(value);
      if (!option) return [];
      const image = parseAttachment(option.i);
      return [
        { text: asLabel(option.t) ?? '', ...(image && { image }), ...(option.h ? { hasImage: true } : null) },
      ];
    }),
    multiple: poll.m === 1,
    showVoters: poll.n === 1,
  };
}
