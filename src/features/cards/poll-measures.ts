import type { Poll, PollOption } from '@/model/contents/poll';

// Space for the results is reserved in advance, so that voting never shifts the surrounding layout.

/** Column beside each option, with the percentage above the checkbox. */
export const PERCENT_WIDTH = 40;
export const CHECKBOX_SIZE = 20;
export const OPTION_IMAGE_SIZE = 44;
export const AVATAR_SIZE = 20;
export const AVATAR_STEP = 12;
export const MAX_VOTER_AVATARS = 3;
const COUNT_WIDTH = 28;
export const GAP = 8;
export const OPTION_PADDING = 6;
export const BAR_HEIGHT = 5;
export const QUESTION_LINE = 21;
export const OPTION_LINE = 20;
/** Longer options are cut off. Beside the results, 5 lines hold as much text as 3 at full width. */
export const OPTION_LINES = 5;
/** Space above the text, which moves it closer to its checkbox. */
export const OPTION_TEXT_OFFSET = 8;
export const BAR_GAP = 4;
export const SMALL_LINE = 17;
export const DESCRIPTION_GAP = 4;
/** Raises the checkbox beside its answer until the percentage appears above it. */
export const CHECKBOX_RISE = SMALL_LINE + CHECKBOX_SIZE / 2 - OPTION_TEXT_OFFSET - OPTION_LINE / 2;
export const BUTTON_HEIGHT = 40;

/** Average width of a character in each text. */
const CHARACTER_WIDTHS = { description: 7, question: 8.5, option: 7.5 };
const MIN_OPTION_TEXT_WIDTH = 40;

const VOTERS_WIDTH = AVATAR_SIZE + AVATAR_STEP * (MAX_VOTER_AVATARS - 1);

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
    PERCENT_WIDTH +
    GAP +
    resultsWidth(showVoters) +
    (options.some(hasOptionImage) ? OPTION_IMAGE_SIZE + GAP : 0);
  const optionHeight = ({ text }: PollOption) => {
    const textWidth = Math.max(MIN_OPTION_TEXT_WIDTH, width - reservedWidth);
    const lines = Math.min(OPTION_LINES, estimateLines(text, textWidth, CHARACTER_WIDTHS.option));
    return (
      2 * OPTION_PADDING +
      Math.max(
        SMALL_LINE + CHECKBOX_SIZE,
        OPTION_TEXT_OFFSET + lines * OPTION_LINE + BAR_GAP + BAR_HEIGHT,
        OPTION_IMAGE_SIZE,
      )
    );
  };
  const descriptionHeight = description
    ? estimateLines(description, width, CHARACTER_WIDTHS.description) * SMALL_LINE + DESCRIPTION_GAP
    : 0;
  const questionHeight = estimateLines(question, width, CHARACTER_WIDTHS.question) * QUESTION_LINE;
  const kindHeight = SMALL_LINE;
  const optionsHeight = options.reduce((sum, option) => sum + optionHeight(option), 0);
  const buttonHeight = multiple ? BUTTON_HEIGHT : 0;
  const footerHeight = GAP + SMALL_LINE;
  return descriptionHeight + questionHeight + kindHeight + optionsHeight + buttonHeight + footerHeight;
}
