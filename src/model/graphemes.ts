/** Low surrogates, accents, joiners, variation selectors, tags and skin tones continue a character. */
const CONTINUATION = /^(?:[\uDC00-\uDFFF]|\p{M}|\u200D|[\u{1F3FB}-\u{1F3FF}\u{E0020}-\u{E007F}])/u;
const REGIONAL_INDICATOR = /^\p{Regional_Indicator}$/u;

/** A flag consists of two regional indicators, each two code units long. */
function isWithinFlag(text: string, position: number): boolean {
  if (!REGIONAL_INDICATOR.test(text.slice(position, position + 2))) return false;
  let start = position;
  while (start > 0 && REGIONAL_INDICATOR.test(text.slice(start - 2, start))) start -= 2;
  return (position - start) % 4 === 2;
}

function isWithinGrapheme(text: string, position: number): boolean {
  return (
    position > 0 &&
    position < text.length &&
    (CONTINUATION.test(text.slice(position, position + 2)) ||
      text[position - 1] === '\u200D' ||
      isWithinFlag(text, position))
  );
}

/** Returns the last position up to `position` at which a cut splits no character or emoji. */
export function graphemeStart(text: string, position: number): number {
  let start = position;
  while (isWithinGrapheme(text, start)) start--;
  return start;
}

/** Returns the first position from `position` on at which a cut splits no character or emoji. */
export function graphemeEnd(text: string, position: number): number {
  let end = position;
  while (isWithinGrapheme(text, end)) end++;
  return end;
}

/** Returns the first characters as a reader counts them: a flag or other emoji is one. */
export function firstGraphemes(text: string, count = 1): string {
  let end = 0;
  for (let index = 0; index < count; index++) end = graphemeEnd(text, end + 1);
  return text.slice(0, end);
}

/** How many characters of a long text are rendered at once. */
export const TEXT_CHUNK_LENGTH = 20_000;

const PREVIEW_LENGTH = 300;

export const truncateText = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, graphemeStart(text, length));

/** Shortens a text for lists, notifications and quotes, which show at most two lines of it. */
export const previewOf = (text: string): string => truncateText(text, PREVIEW_LENGTH);

const PICTOGRAPH = '\\p{Extended_Pictographic}(?:\\uFE0F|\\p{Emoji_Modifier})?';
/** A single emoji, possibly joined from several, a flag or a keycap. */
const EMOJI = new RegExp(
  `^(?:${PICTOGRAPH}(?:\\u200D${PICTOGRAPH})*|\\p{Regional_Indicator}{2}|🏴[\\u{E0020}-\\u{E007F}]+|[#*0-9]\\uFE0F?\\u20E3)$`,
  'u',
);
const MAX_EMOJI_LENGTH = 16;

/** Decides what can be a reaction: with other texts, users could write where they are not allowed to. */
export const isSingleEmoji = (text: string): boolean => text.length <= MAX_EMOJI_LENGTH && EMOJI.test(text);

/** Returns false for a text that consists only of invisible characters. */
export const hasVisibleCharacters = (text: string): boolean =>
  /[^\p{Cc}\p{Cf}\p{Z}\p{M}\u115F\u1160\u2800\u3164\uFFA0]/u.test(text);

/** For names: further lines would displace the content below, or look like something the person wrote. */
export const toSingleLine = (text: string): string => text.replace(/[\n\v\f\r\u0085\u2028\u2029]+/g, ' ');

/** Returns a single line with each letter as one character: file names from a Mac store "й" as two. */
export const normalizeLine = (text: string): string => text.normalize('NFC').replace(/\s+/g, ' ');

/** Expects text from `normalizeLine`. Replaces "ё", which hardly anyone types. */
export const foldCase = (line: string): string => line.toLowerCase().replaceAll('ё', 'е');

/** Normalizes both the query and the searched text. */
export const foldForSearch = (text: string | null | undefined): string => foldCase(normalizeLine(text ?? ''));
