import { EMPTY_DOC, type MarkupDoc, type MarkupSpan, type MarkupSpanType, normalizeSpans } from './markup';

/*
 * The composer's text input knows only plain text and a selection. These operations keep the styles in place
 * while the text changes. None of them modifies its arguments.
 */

export interface DocCaretEdit {
  doc: MarkupDoc;
  caret: number;
}

/** The difference between two texts: old.slice(start, oldEnd) became new.slice(start, newEnd). */
export interface TextChange {
  start: number;
  oldEnd: number;
  newEnd: number;
}

/**
 * `caretHint` is the start of the selection before the change. Only it tells which of several equal letters
 * was typed.
 */
export function findTextChange(oldText: string, newText: string, caretHint?: number): TextChange {
  const shorterLength = Math.min(oldText.length, newText.length);
  const limit =
    caretHint !== undefined && caretHint >= 0 ? Math.min(shorterLength, caretHint) : shorterLength;
  let start = 0;
  while (start < limit && oldText[start] === newText[start]) start += 1;
  if (/[\ud800-\udbff]/.test(oldText.charAt(start - 1))) start -= 1; // many emoji share their first half
  let oldEnd = oldText.length;
  let newEnd = newText.length;
  while (oldEnd > start && newEnd > start && oldText[oldEnd - 1] === newText[newEnd - 1]) {
    oldEnd -= 1;
    newEnd -= 1;
  }
  return { start, oldEnd, newEnd };
}

export function applyTextEdit(doc: MarkupDoc, newText: string, caretHint?: number): MarkupDoc {
  if (newText === doc.text) return doc;
  if (!newText) return EMPTY_DOC;
  if (doc.spans.length === 0) return { text: newText, spans: [] };
  const { start, oldEnd, newEnd } = findTextChange(doc.text, newText, caretHint);
  return applyReplacements(doc, [{ start, end: oldEnd, text: newText.slice(start, newEnd) }]);
}

/** Replaces text.slice(start, end). */
export interface Replacement {
  start: number;
  end: number;
  text: string;
}

interface Change extends TextChange {
  /** How much the text before the change has grown. */
  shift: number;
  /** The inserted text. */
  text: string;
}

/** Replacements must be in the order of the text and must not touch each other. */
export function applyReplacements(doc: MarkupDoc, replacements: Replacement[]): MarkupDoc {
  const parts: string[] = [];
  const changes: Change[] = [];
  let copiedLength = 0;
  let shift = 0;
  for (const { start, end, text } of replacements) {
    parts.push(doc.text.slice(copiedLength, start), text);
    changes.push({ start, oldEnd: end, newEnd: start + text.length, shift, text });
    copiedLength = end;
    shift += text.length - (end - start);
  }
  const text = parts.join('') + doc.text.slice(copiedLength);

  const findLastChange = (position: number) => {
    let low = 0;
    let high = changes.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if (changes[middle]!.start <= position) low = middle + 1;
      else high = middle;
    }
    return changes[low - 1];
  };
  const spans = doc.spans.map((span) => {
    const startChange = findLastChange(span.start);
    const endChange = findLastChange(span.end);
    return {
      ...span,
      start: startChange ? moveStart(span, startChange) + startChange.shift : span.start,
      end: endChange ? moveEnd(span, endChange) + endChange.shift : span.end,
    };
  });
  return { text, spans: normalizeSpans(spans, text.length) };
}

function moveStart(span: MarkupSpan, { start, oldEnd, newEnd }: TextChange): number {
  const isInsertion = oldEnd === start;
  // Text typed right before a style stays outside it.
  if (isInsertion && span.start === start) return newEnd;
  if (span.start >= oldEnd) return span.start + newEnd - oldEnd;
  return Math.min(span.start, start);
}

/**
 * Text typed right behind a style continues it to the end of the word, and a quote to the end of the line.
 * Keyboards insert the white space together with the word they correct.
 */
function moveEnd(span: MarkupSpan, { start, oldEnd, newEnd, text }: Change): number {
  const isQuote = span.type === 'quote';
  if (span.end > oldEnd) return span.end + newEnd - oldEnd;
  if (span.end > start) {
    const trailingSpace = isQuote ? /(?<!\n)\n*$/ : /(?<!\s)\s*$/;
    return start + text.search(trailingSpace);
  }
  const isTypedRightBehind = oldEnd === start && span.end === start && span.start < span.end;
  if (!isTypedRightBehind || span.type === 'link') return span.end;
  const endOfLineOrWord = isQuote ? /\n|$/ : /\s|$/;
  return start + text.search(endOfLineOrWord);
}

// Styles. `a` and `b` are the ends of the selection.

function sortEnds(a: number, b: number): [number, number] {
  return a < b ? [a, b] : [b, a];
}

function cutRange(
  spans: MarkupSpan[],
  start: number,
  end: number,
  shouldCut: (span: MarkupSpan) => boolean,
): MarkupSpan[] {
  return spans.flatMap((span) =>
    shouldCut(span) && span.start < end && span.end > start
      ? [
          { ...span, end: start },
          { ...span, start: end },
        ].filter((part) => part.start < part.end)
      : [span],
  );
}

function isCovered(doc: MarkupDoc, type: MarkupSpanType, start: number, end: number): boolean {
  const spans = doc.spans.filter((span) => span.type === type).sort((a, b) => a.start - b.start);
  let coveredEnd = start;
  for (const span of spans) {
    if (span.end <= coveredEnd) continue;
    if (span.start > coveredEnd) return false;
    coveredEnd = span.end;
    if (coveredEnd >= end) return true;
  }
  return false;
}

export function isStyleActive(doc: MarkupDoc, type: MarkupSpanType, a: number, b: number): boolean {
  if (b > a) return isCovered(doc, type, a, b);
  return doc.spans.some((span) => span.type === type && span.start < a && span.end >= a);
}

/** A quote always covers whole lines, so it works without a selection too. */
export function toggleStyle(
  doc: MarkupDoc,
  type: Exclude<MarkupSpanType, 'link'>,
  a: number,
  b: number,
): MarkupDoc {
  let [start, end] = sortEnds(a, b);
  if (type === 'quote') ({ start, end } = expandToLines(doc.text, start, end));
  if (start === end) return doc;
  const spans = isCovered(doc, type, start, end)
    ? cutRange(doc.spans, start, end, (span) => span.type === type)
    : [...doc.spans, { type, start, end }];
  return { text: doc.text, spans: normalizeSpans(spans, doc.text.length) };
}

export function clearFormatting(doc: MarkupDoc, a: number, b: number): MarkupDoc {
  const [start, end] = sortEnds(a, b);
  if (start === end) return doc;
  return {
    text: doc.text,
    spans: normalizeSpans(
      cutRange(doc.spans, start, end, () => true),
      doc.text.length,
    ),
  };
}

/** Without a URL, removes the links in the range. The caller must have checked that the URL is allowed. */
export function setLink(doc: MarkupDoc, a: number, b: number, url?: string | null): MarkupDoc {
  const [start, end] = sortEnds(a, b);
  if (start === end) return doc;
  const spans = cutRange(doc.spans, start, end, (span) => span.type === 'link');
  const address = url?.trim();
  if (address) spans.push({ type: 'link', start, end, url: address });
  return { text: doc.text, spans: normalizeSpans(spans, doc.text.length) };
}

export const linkSpanAt = ({ spans }: MarkupDoc, a: number, b: number): MarkupSpan | undefined =>
  spans.find(({ type, start, end }) => type === 'link' && start <= a && end >= Math.max(a, b));

export const linkAt = (doc: MarkupDoc, a: number, b: number): string | null =>
  linkSpanAt(doc, a, b)?.url ?? null;

// Text

/** Returns the whole lines that a selection touches, without the line feed behind them. */
export function expandToLines(text: string, a: number, b: number): { start: number; end: number } {
  const start = a > 0 ? text.lastIndexOf('\n', a - 1) + 1 : 0;
  const lineFeed = text.indexOf('\n', Math.max(a, b - 1));
  return { start, end: lineFeed < 0 ? text.length : Math.max(start, lineFeed) };
}

function shiftSpans(spans: MarkupSpan[], by: number): MarkupSpan[] {
  return spans.map((span) => ({ ...span, start: span.start + by, end: span.end + by }));
}

export function insertDoc(doc: MarkupDoc, a: number, b: number, fragment: MarkupDoc): MarkupDoc {
  const [start, end] = sortEnds(a, b);
  const edited = applyTextEdit(doc, doc.text.slice(0, start) + fragment.text + doc.text.slice(end), start);
  const spans = [...edited.spans, ...shiftSpans(fragment.spans, start)];
  return { text: edited.text, spans: normalizeSpans(spans, edited.text.length) };
}

export function trimDoc(doc: MarkupDoc): MarkupDoc {
  const text = doc.text.trim();
  if (text === doc.text) return doc;
  const removed = doc.text.length - doc.text.trimStart().length;
  return { text, spans: normalizeSpans(shiftSpans(doc.spans, -removed), text.length) };
}

// Links in pasted text: "the docs (https://…)"

const BRACKETED_ADDRESS = /\s?\((https?:\/\/[^\s()]+)\)/g;
const LINK_TEXT_BOUNDARIES = new Set('.!?;:…«»"“”()[]\n');
const MAX_LINK_WORDS = 6;

export function linkifyPastedText(text: string): MarkupDoc {
  if (!text.includes('(http')) return { text, spans: [] };
  let output = '';
  const spans: MarkupSpan[] = [];
  let copiedLength = 0;
  for (const match of text.matchAll(BRACKETED_ADDRESS)) {
    const words = findLinkWords(text, copiedLength, match.index);
    if (!words) continue;
    const shift = output.length - copiedLength;
    spans.push({ type: 'link', start: words.start + shift, end: words.end + shift, url: match[1]! });
    output += text.slice(copiedLength, words.end);
    copiedLength = match.index + match[0].length;
  }
  output += text.slice(copiedLength);
  return { text: output, spans: normalizeSpans(spans, output.length) };
}

/** Returns the last words of a stretch of text: at most six, and all from one sentence. */
function findLinkWords(text: string, from: number, to: number): { start: number; end: number } | null {
  const isSpace = (index: number) => /\s/.test(text[index]!);
  let end = to;
  while (end > from && isSpace(end - 1) && text[end - 1] !== '\n') end -= 1;
  let start = end;
  for (let wordCount = 0; start > from && !LINK_TEXT_BOUNDARIES.has(text[start - 1]!); start -= 1) {
    const isWordStart = start < end && isSpace(start - 1) && !isSpace(start);
    if (isWordStart) wordCount += 1;
    if (wordCount === MAX_LINK_WORDS) break;
  }
  while (start < end && isSpace(start)) start += 1;
  return start < end ? { start, end } : null;
}

/** Converts the bracketed addresses in text that was just pasted. Returns null for any other change. */
export function pastedLinkEdit(doc: MarkupDoc, newText: string, caretHint?: number): DocCaretEdit | null {
  const isTyping = newText.length <= doc.text.length + 1;
  if (isTyping || !newText.includes('(http')) return null;
  const { start, oldEnd, newEnd } = findTextChange(doc.text, newText, caretHint);
  const fragment = linkifyPastedText(newText.slice(start, newEnd));
  if (fragment.spans.length === 0) return null;
  return { doc: insertDoc(doc, start, oldEnd, fragment), caret: start + fragment.text.length };
}
