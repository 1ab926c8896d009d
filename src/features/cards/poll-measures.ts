import type { Poll, PollOption } from '@/model/contents/poll';

// Space for the results is reserved in advance, so that voting never shifts the surrounding layout.

/** Column beside each option, with the percentage above the mark. */
export const SHARE_WIDTH = 36;
export const MARK_SIZE = 20;
export const TILE_SIZE = 44;
export const AVATAR_SIZE = 20;
export const AVATAR_STEP = 12;
export const SHOWN_VOTERS = 3;
const COUNT_WIDTH = 28;
export const GAP = 8;
export const OPTION_PADDING = 6;
export const BAR_HEIGHT = 5;
export const QUESTION_LINE = 21;
export const OPTION_LINE = 20;
/** Beside the results, 5 lines hold as much as 3 at full width. Users have to read what they vote for. */
export const OPTION_LINES = 5;
/** Moves the text closer to its mark. */
export const OPTION_DROP = 8;
export const BAR_GAP = 4;
export const SMALL_LINE = 17;
/** Raises the mark beside its answer until the percentage appears above it. */
export const MARK_RISE = SMALL_LINE + MARK_SIZE / 2 - OPTION_DROP - OPTION_LINE / 2;
export const BUTTON_HEIGHT = 40;

const VOTERS_WIDTH = AVATAR_SIZE + AVATAR_STEP * (SHOWN_VOTERS - 1);

/** Returns the width of the voters and the vote count beside an option. */
export const resultsWidth = (hasVoters: boolean) => COUNT_WIDTH + (hasVoters ? VOTERS_WIDTH : 0);

/** Also true for an image that has not arrived yet. */
export const hasOptionImage = ({ image, hasImage }: PollOption) => Boolean(image || hasImage);

const estimateLines = (text: string, width: number, characterWidth: number) =>
  Math.max(1, Math.ceil((text.length * characterWidth) / width));

/** Estimates the height for the list; the exact text width is only known after rendering. */
export function pollCardHeight(
  { question, description, options, multiple, showVoters }: Poll,
  width: number,
) {
  const reservedWidth =
    SHARE_WIDTH + GAP + resultsWidth(showVoters) + (options.some(hasOptionImage) ? TILE_SIZE + GAP : 0);
  const optionHeight = ({ text }: PollOption) => {
    const lines = Math.min(OPTION_LINES, estimateLines(text, Math.max(40, width - reservedWidth), 7.5));
    return (
      2 * OPTION_PADDING +
      Math.max(SMALL_LINE + MARK_SIZE, OPTION_DROP + lines * OPTION_LINE + BAR_GAP + BAR_HEIGHT, TILE_SIZE)
    );
  };
  const heading =
    (description ? estimateLines(description, width, 7) * SMALL_LINE + 4 : 0) +
    estimateLines(question, width, 8.5) * QUESTION_LINE +
    SMALL_LINE;
  const rows = options.reduce((sum, option) => sum + optionHeight(option), 0);
  return heading + rows + (multiple ? BUTTON_HEIGHT : 0) + SMALL_LINE + GAP;
}
