/** Splits a document into what is rendered: styled runs, quotes and code blocks. */
import { type MarkupDoc, type MarkupSpan, type MarkupSpanType, normalizeSpans } from './markup';
import { applyReplacements } from './rich-text-editing';

/** Starts the line of a code block that names its language. */
export const CODE_LANG_MARK = '\u2063';

export type InlineStyle = Exclude<MarkupSpanType, 'link' | 'quote'>;

export interface MarkupSegment {
  text: string;
  start: number;
  end: number;
  styles: ReadonlySet<InlineStyle>;
  url?: string;
  quote?: boolean;
}

export interface QuoteBlock {
  quote: boolean;
  doc: MarkupDoc;
}

export interface CodeBlock {
  language: string | null;
  code: string;
}

export type CodeSplitPiece = { kind: 'text'; doc: MarkupDoc } | { kind: 'code'; block: CodeBlock };

/**
 * Returns a function that finds the spans overlapping a range. Call it for ranges from left to right: it
 * skips the spans before and far behind the range, because a long message has thousands of them.
 */
function createSpanWindow(spans: MarkupSpan[]): (start: number, end: number) => MarkupSpan[] {
  const sorted = [...spans].sort((a, b) => a.start - b.start);
  let nextIndex = 0;
  let nearbySpans: MarkupSpan[] = [];
  return (start, end) => {
    nearbySpans = nearbySpans.filter((span) => span.end > start);
    for (; nextIndex < sorted.length && sorted[nextIndex]!.start < end; nextIndex += 1) {
      if (sorted[nextIndex]!.end > start) nearbySpans.push(sorted[nextIndex]!);
    }
    return nearbySpans.filter((span) => span.start < end);
  };
}

export function segmentMarkup(doc: MarkupDoc, withQuotes = false): MarkupSegment[] {
  const { text } = doc;
  const spans = withQuotes ? doc.spans : doc.spans.filter((span) => span.type !== 'quote');
  if (spans.length === 0) return text ? [{ text, start: 0, end: text.length, styles: new Set() }] : [];
  const cuts = [...new Set([0, text.length, ...spans.flatMap(({ start, end }) => [start, end])])];
  cuts.sort((a, b) => a - b);
  const findSpans = createSpanWindow(spans);
  return cuts.slice(0, -1).map((start, index) => {
    const end = cuts[index + 1]!;
    const styles = new Set<InlineStyle>();
    const segment: MarkupSegment = { text: text.slice(start, end), start, end, styles };
    for (const span of findSpans(start, end)) {
      if (span.type === 'link') segment.url = span.url;
      else if (span.type === 'quote') segment.quote = true;
      else styles.add(span.type);
    }
    return segment;
  });
}

/** Extracts parts of a document, from left to right. */
export function createSlicer(doc: MarkupDoc): (start: number, end: number) => MarkupDoc {
  const findSpans = createSpanWindow(doc.spans);
  return (start, end) => ({
    text: doc.text.slice(start, end),
    spans: findSpans(start, end).map((span) => ({
      ...span,
      start: Math.max(span.start, start) - start,
      end: Math.min(span.end, end) - start,
    })),
  });
}

export const sliceDoc = (doc: MarkupDoc, start: number, end: number): MarkupDoc =>
  start <= 0 && end >= doc.text.length ? doc : createSlicer(doc)(start, end);

/** Line feeds between a block and its neighbours belong to neither: blocks are rendered apart anyway. */
function findEndBeforeBlock(text: string, blockStart: number, previousEnd: number): number {
  return blockStart > previousEnd && text[blockStart - 1] === '\n' ? blockStart - 1 : blockStart;
}

function findStartAfterBlock(text: string, blockEnd: number): number {
  return text[blockEnd] === '\n' ? blockEnd + 1 : blockEnd;
}

export function trimEndLineFeeds(text: string, start: number, end: number): number {
  let last = end;
  while (last > start && text[last - 1] === '\n') last -= 1;
  return last;
}

export function splitQuoteBlocks(doc: MarkupDoc): QuoteBlock[] {
  const { text } = doc;
  const quotes = doc.spans.filter((span) => span.type === 'quote');
  if (quotes.length === 0) return [{ quote: false, doc }];
  const slice = createSlicer({ text, spans: doc.spans.filter((span) => span.type !== 'quote') });
  const blocks: QuoteBlock[] = [];
  let position = 0;
  for (const { start, end } of quotes) {
    const cut = findEndBeforeBlock(text, start, position);
    if (cut > position) blocks.push({ quote: false, doc: slice(position, cut) });
    const quoteEnd = trimEndLineFeeds(text, start, end);
    if (quoteEnd > start) blocks.push({ quote: true, doc: slice(start, quoteEnd) });
    position = findStartAfterBlock(text, end);
  }
  if (position < text.length) blocks.push({ quote: false, doc: slice(position, text.length) });
  return blocks;
}

/** Reads the language line at the start of a code block. */
function readLanguageLine(doc: MarkupDoc, span: MarkupSpan): { language: string | null; length: number } {
  const line = new RegExp(`^${CODE_LANG_MARK}([A-Za-z0-9_+#.-]{1,32})\n`).exec(
    doc.text.slice(span.start, span.end),
  );
  return line ? { language: line[1]!, length: line[0].length } : { language: null, length: 0 };
}

/** Returns whether a mono span is a separate block and not a word within a line. */
export function isCodeSpan(doc: MarkupDoc, span: MarkupSpan): boolean {
  if (span.type !== 'mono') return false;
  const { text } = doc;
  const { start, end } = span;
  if (readLanguageLine(doc, span).language) return true;
  const coversWholeLines =
    (start === 0 || text[start - 1] === '\n') && (end === text.length || text[end] === '\n');
  return coversWholeLines && text.slice(start, end).includes('\n');
}

export function splitCodeBlocks(doc: MarkupDoc): CodeSplitPiece[] {
  const { text } = doc;
  const codeSpans = doc.spans.filter((span) => isCodeSpan(doc, span)).sort((a, b) => a.start - b.start);
  if (codeSpans.length === 0) return [{ kind: 'text', doc }];
  const slice = createSlicer(doc);
  const pieces: CodeSplitPiece[] = [];
  let position = 0;
  for (const span of codeSpans) {
    if (span.start < position) continue;
    const cut = findEndBeforeBlock(text, span.start, position);
    if (cut > position) pieces.push({ kind: 'text', doc: slice(position, cut) });
    const { language, length } = readLanguageLine(doc, span);
    const codeStart = span.start + length;
    const code = text.slice(codeStart, trimEndLineFeeds(text, codeStart, span.end));
    pieces.push({ kind: 'code', block: { language, code } });
    position = findStartAfterBlock(text, span.end);
  }
  if (position < text.length) pieces.push({ kind: 'text', doc: slice(position, text.length) });
  return pieces;
}

const CODE_FENCE = /```([A-Za-z0-9_+#.-]{0,32})[ \t]*\n([\s\S]*?)\n?```/g;

/** Converts code between triple backticks into code spans when a message is sent. */
export function applyCodeFences(doc: MarkupDoc): MarkupDoc {
  const findSpans = createSpanWindow(doc.spans);
  const codeSpans: MarkupSpan[] = [];
  let lengthChange = 0;
  const replacements = Array.from(doc.text.matchAll(CODE_FENCE)).flatMap((match) => {
    const [whole, language, body] = match as unknown as [string, string, string];
    const start = match.index;
    const end = start + whole.length;
    if (!body.trim() || findSpans(start, end).length > 0) return [];
    const text = (language && `${CODE_LANG_MARK}${language.toLowerCase()}\n`) + body;
    codeSpans.push({ type: 'mono', start: start + lengthChange, end: start + lengthChange + text.length });
    lengthChange += text.length - whole.length;
    return [{ start, end, text }];
  });
  if (replacements.length === 0) return doc;
  const { text, spans } = applyReplacements(doc, replacements);
  return { text, spans: normalizeSpans([...spans, ...codeSpans], text.length) };
}
