/** Second halves of surrogate pairs, accents, joiners, variants, tags and skin tones belong to what stands before them. */
const CONTINUES = /^(?:[\uDC00-\uDFFF]|\p{M}|\u200D|[\u{1F3FB}-\u{1F3FF}\u{E0020}-\u{E007F}])/u;
const HALF_FLAG = /^\p{Regional_Indicator}$/u;

function isWithinFlag(text: string, place: number): boolean {
  if (!HALF_FLAG.test(text.slice(place, place + 2))) return false;
  let start = place;
  while (start > 0 && HALF_FLAG.test(text.slice(start - 2, start))) start -= 2;
  return (place - start) % 4 === 2;
}

function isWithinLetter(text: string, place: number): boolean {
  return (
    place > 0 &&
    place < text.length &&
    (CONTINUES.test(text.slice(place, place + 2)) ||
      text[place - 1] === '\u200D' ||
      isWithinFlag(text, place))
  );
}

/** A place at which a cut halves no letter and no emoji: the given one, or the next before it. */
export function letterStart(text: string, place: number): number {
  let start = place;
  while (isWithinLetter(text, start)) start--;
  return start;
}

/** The same, or the next behind it. */
export function letterEnd(text: string, place: number): number {
  let end = place;
  while (isWithinLetter(text, end)) end++;
  return end;
}

/** As a reader counts them: a flag or another emoji is one. */
export function firstLetters(text: string, count = 1): string {
  let end = 0;
  for (let found = 0; found < count; found++) end = letterEnd(text, end + 1);
  return text.slice(0, end);
}

/** So much of a long text is drawn, or written, in one go. */
export const TEXT_BLOCK = 20_000;

const PREVIEW_LENGTH = 300;

export const beginningOf = (text: string, length: number): string =>
  text.length <= length ? text : text.slice(0, letterStart(text, length));

/** What lists, notifications and quotes keep of a text: they show two lines of it at most. */
export const previewOf = (text: string): string => beginningOf(text, PREVIEW_LENGTH);

const PICTURE = '\\p{Extended_Pictographic}(?:\\uFE0F|\\p{Emoji_Modifier})?';
/** One picture, also of several joined ones, one flag or one keycap. */
const EMOJI = new RegExp(
  `^(?:${PICTURE}(?:\\u200D${PICTURE})*|\\p{Regional_Indicator}{2}|🏴[\\u{E0020}-\\u{E007F}]+|[#*0-9]\\uFE0F?\\u20E3)$`,
  'u',
);
const LONGEST_EMOJI = 16;

/** Anything else would be words under a message, also where only others may write. */
export const isReaction = (text: string): boolean => text.length <= LONGEST_EMOJI && EMOJI.test(text);

/** Letters may be there that nobody sees. */
export const hasVisibleLetters = (text: string): boolean =>
  /[^\p{Cc}\p{Cf}\p{Z}\p{M}\u115F\u1160\u2800\u3164\uFFA0]/u.test(text);

/** Of a name: further lines would push away what stands below it, or say something in its owner's place. */
export const onOneLine = (text: string): string => text.replace(/[\n\v\f\r\u0085\u2028\u2029]+/g, ' ');

/** As one line, with each letter as one character: names of files from a Mac have "й" as two. */
export const plainLine = (text: string): string => text.normalize('NFC').replace(/\s+/g, ' ');

/** Of a plain line: hardly anybody types "ё". */
export const foldLetters = (line: string): string => line.toLowerCase().replaceAll('ё', 'е');

/** What is typed and what is looked through, made alike. */
export const foldForSearch = (text: string | null | undefined): string => foldLetters(plainLine(text ?? ''));
