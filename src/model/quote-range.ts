/** Position of a quoted fragment in the plain text of the original message. */
export interface QuoteRange {
  start: number;
  length: number;
}

/**
 * A reply that quotes a fragment ends with the fragment's position in invisible characters: two binary
 * numbers between marks. Offsets count UTF-16 code units of the plain text.
 */
const MARK = '\u2063';
const SEPARATOR = '\u2060';
const ZERO = '\u200B';
const ONE = '\u200C';
const SUFFIX = /\u2063([\u200B\u200C]+)\u2060([\u200B\u200C]+)\u2063\s*$/;

const encodeNumber = (value: number) => value.toString(2).replaceAll('0', ZERO).replaceAll('1', ONE);
const decodeNumber = (digits: string) =>
  Number.parseInt(digits.replaceAll(ZERO, '0').replaceAll(ONE, '1'), 2);

export function appendQuoteRange(text: string, range: QuoteRange | null | undefined): string {
  if (!range || range.length <= 0) return text;
  return text + MARK + encodeNumber(range.start) + SEPARATOR + encodeNumber(range.length) + MARK;
}

export function splitQuoteRange(text: string): { text: string; range: QuoteRange | null } {
  const match = SUFFIX.exec(text);
  if (!match?.[1] || !match[2]) return { text, range: null };
  return {
    text: text.slice(0, match.index),
    range: { start: decodeNumber(match[1]), length: decodeNumber(match[2]) },
  };
}

export function stripQuoteRange(text: string): string {
  return splitQuoteRange(text).text;
}

/** Returns the fragment, or null if the range does not fit the text. */
export function sliceQuote(plainText: string, range: QuoteRange | null): string | null {
  if (!range || range.start < 0 || range.start + range.length > plainText.length) return null;
  return plainText.slice(range.start, range.start + range.length).trim() || null;
}

/** Returns the part of the original message that a reply quotes. */
export function quotedFragment(replyText: string, originalText: string): string | null {
  return sliceQuote(originalText, splitQuoteRange(replyText).range);
}

/** Locates a selection in the text. On screen, white space may differ and checkboxes are not text. */
export function locateQuote(plainText: string, selection: string): QuoteRange | null {
  const quote = selection.trim();
  if (!quote) return null;
  const start = plainText.indexOf(quote);
  if (start >= 0) return { start, length: quote.length };
  const collapsedStart = collapseSpaces(plainText).indexOf(collapseSpaces(quote));
  if (collapsedStart < 0) return null;
  const originalStart = toOriginalPosition(plainText, collapsedStart);
  return {
    start: originalStart,
    length: toOriginalPosition(plainText, collapsedStart + collapseSpaces(quote).length) - originalStart,
  };
}

const SPACE = /[\s☐☑]+/g;
const collapseSpaces = (text: string) => text.replace(SPACE, ' ');

/** Converts a position in the text with collapsed spaces to one in the original text. */
function toOriginalPosition(text: string, collapsedPosition: number): number {
  let position = collapsedPosition;
  for (const match of text.matchAll(SPACE)) {
    if (match.index >= position) break;
    position += match[0].length - 1;
  }
  return position;
}
