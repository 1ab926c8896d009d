/*
 * Formatted text is sent as plain text with tags in brackets: "[b]bold[/b] [url=https://a]link[/url]". On the
 * device it is text with styled ranges. Every client parses untrusted input, so nothing here throws, and
 * everything runs in linear time.
 */

export type MarkupSpanType = 'quote' | 'link' | 'bold' | 'italic' | 'underline' | 'strike' | 'mono';

/** Offsets count UTF-16 code units, as text inputs report selections. */
export interface MarkupSpan {
  type: MarkupSpanType;
  start: number;
  end: number;
  /** Links only. */
  url?: string;
}

export interface MarkupDoc {
  text: string;
  spans: MarkupSpan[];
}

export interface MarkupTag {
  closing: boolean;
  type: MarkupSpanType;
  /** Opening links only. */
  url?: string;
  /** Length of the whole tag, including brackets. */
  length: number;
}

export const EMPTY_DOC: MarkupDoc = { text: '', spans: [] };

/** The order in which spans are listed and tags are opened when nothing else decides. */
const TYPE_ORDER: MarkupSpanType[] = ['quote', 'link', 'bold', 'italic', 'underline', 'strike', 'mono'];

const TAG_NAMES: Record<MarkupSpanType, string> = {
  quote: 'q',
  link: 'url',
  bold: 'b',
  italic: 'i',
  underline: 'u',
  strike: 's',
  mono: 'm',
};

const TYPES_BY_TAG = new Map(TYPE_ORDER.map((type) => [TAG_NAMES[type], type]));

/** A pair that every parser drops. It prevents a "[" in the text from starting a tag. */
const EMPTY_PAIR = '[b][/b]';

export function isAllowedLinkUrl(url: string): boolean {
  return /^(?:https?|kestrup):\/\/\S+$/i.test(url.trim());
}

// Parsing

interface FoundTag {
  closing: boolean;
  type: MarkupSpanType;
  end: number;
  /** Position of an opening link's address, which is extracted only for tags that count. */
  urlStart: number;
  urlEnd: number;
}

interface TextRange {
  start: number;
  end: number;
}

const NOT_FOUND: TextRange = { start: Number.POSITIVE_INFINITY, end: Number.POSITIVE_INFINITY };

/**
 * Finds the next match from a position on. Positions must not decrease: the last match is remembered, so that
 * a text with many unfinished tags is still read only once.
 */
function createFinder(text: string, pattern: RegExp): (from: number) => TextRange {
  let lastMatch: TextRange = { start: -1, end: -1 };
  return (from) => {
    if (lastMatch.start >= from) return lastMatch;
    pattern.lastIndex = from;
    const match = pattern.exec(text);
    lastMatch = match ? { start: match.index, end: match.index + match[0].length } : NOT_FOUND;
    return lastMatch;
  };
}

/** Finds the tag that starts at a position. Positions must not decrease. */
function createTagFinder(text: string): (position: number) => FoundTag | null {
  const findBracket = createFinder(text, /\]/g);
  const findLineFeed = createFinder(text, /\n/g);
  const findWhiteSpace = createFinder(text, /\s+/g);
  const tagStart = /\[(\/?)([biusmq]|url)([=\]])/y;
  const linkStart = /\s*(?:https?|kestrup):\/\//iy;

  return (position) => {
    tagStart.lastIndex = position;
    const match = tagStart.exec(text);
    if (!match) return null;
    const closing = match[1] === '/';
    const type = TYPES_BY_TAG.get(match[2]!)!;
    const afterName = tagStart.lastIndex;
    if (match[3] === ']') {
      if (type === 'link' && !closing) return null;
      return { closing, type, end: afterName, urlStart: 0, urlEnd: 0 };
    }
    if (type !== 'link' || closing) return null;

    linkStart.lastIndex = afterName;
    if (!linkStart.test(text)) return null;
    const addressStart = linkStart.lastIndex;
    const bracket = findBracket(afterName).start;
    if (bracket === NOT_FOUND.start || findLineFeed(afterName).start < bracket) return null;
    const space = findWhiteSpace(addressStart);
    // White space is allowed only at the very end.
    if (space.start < bracket && space.end < bracket) return null;
    const urlEnd = Math.min(space.start, bracket);
    if (urlEnd <= addressStart) return null;
    return { closing, type, end: bracket + 1, urlStart: afterName, urlEnd };
  };
}

export function matchTagAt(text: string, position: number): MarkupTag | null {
  const tag = createTagFinder(text)(position);
  if (!tag) return null;
  const { closing, type } = tag;
  return { closing, type, ...getUrl(text, tag), length: tag.end - position };
}

function getUrl(text: string, tag: FoundTag): { url?: string } {
  return tag.type === 'link' && !tag.closing ? { url: text.slice(tag.urlStart, tag.urlEnd).trim() } : {};
}

interface TagPiece {
  tag: FoundTag;
  raw: string;
  url?: string;
  /** The other half of the pair. */
  partner: TagPiece | null;
  /** Position in the plain text. */
  offset: number;
}

export function parseMarkup(markup: string | null | undefined): MarkupDoc {
  if (!markup) return EMPTY_DOC;
  if (!markup.includes('[')) return { text: markup, spans: [] };

  const pieces = splitIntoPieces(markup);
  const openTags = new Map<MarkupSpanType, TagPiece[]>(TYPE_ORDER.map((type) => [type, []]));
  for (const piece of pieces) {
    if (typeof piece === 'string') continue;
    const openTagsOfType = openTags.get(piece.tag.type)!;
    if (!piece.tag.closing) {
      openTagsOfType.push(piece);
      continue;
    }
    piece.partner = openTagsOfType.pop() ?? null;
    if (piece.partner) piece.partner.partner = piece;
  }

  const texts: string[] = [];
  const spans: MarkupSpan[] = [];
  let length = 0;
  for (const piece of pieces) {
    if (typeof piece === 'string' || !piece.partner) {
      const text = typeof piece === 'string' ? piece : piece.raw;
      texts.push(text);
      length += text.length;
      continue;
    }
    piece.offset = length;
    if (!piece.tag.closing) continue;
    const { tag, url, offset } = piece.partner;
    spans.push({ type: tag.type, start: offset, end: length, ...(url !== undefined && { url }) });
  }
  return { text: texts.join(''), spans: normalizeSpans(spans, length) };
}

/** Returns texts and tags in order. Escaped tags are already texts. */
function splitIntoPieces(markup: string): (string | TagPiece)[] {
  const pieces: (string | TagPiece)[] = [];
  const findTag = createTagFinder(markup);
  const special = /\\+|\[/g;
  let textStart = 0;
  for (let match = special.exec(markup); match; match = special.exec(markup)) {
    const isEscape = match[0] !== '[';
    const bracket = isEscape ? special.lastIndex : match.index;
    const tag = findTag(bracket);
    if (!tag) continue;
    if (isEscape) {
      // Two backslashes stand for one. If one is left over, it escapes the tag.
      pieces.push(markup.slice(textStart, match.index + Math.floor(match[0].length / 2)));
      textStart = bracket;
      special.lastIndex = match[0].length % 2 === 1 ? tag.end : bracket;
      continue;
    }
    pieces.push(markup.slice(textStart, bracket));
    const raw = markup.slice(bracket, tag.end);
    pieces.push({ tag, raw, ...getUrl(markup, tag), partner: null, offset: 0 });
    textStart = tag.end;
    special.lastIndex = tag.end;
  }
  pieces.push(markup.slice(textStart));
  return pieces;
}

/** Returns the text as a reader sees it. */
export function stripMarkup<Text extends string | null | undefined>(markup: Text): Text | string {
  return markup?.includes('[') ? parseMarkup(markup).text : markup;
}

export function hasFormatting(doc: MarkupDoc): boolean {
  return doc.spans.length > 0;
}

// Sorting spans

function compareSpans(a: MarkupSpan, b: MarkupSpan): number {
  return a.start - b.start || b.end - a.end || TYPE_ORDER.indexOf(a.type) - TYPE_ORDER.indexOf(b.type);
}

/**
 * Clips the spans to the text, merges those of one type that overlap or touch, and sorts them. Links never
 * overlap: the later one in the list wins.
 */
export function normalizeSpans(spans: MarkupSpan[], textLength: number): MarkupSpan[] {
  const clipped = spans
    .map((span) => ({ ...span, start: Math.max(0, span.start), end: Math.min(textLength, span.end) }))
    .filter((span) => span.end > span.start);
  return TYPE_ORDER.flatMap((type) => {
    const spansOfType = clipped.filter((span) => span.type === type);
    return mergeTouching((type === 'link' ? cutOverlaps(spansOfType) : spansOfType).sort(compareSpans));
  }).sort(compareSpans);
}

function mergeTouching(sorted: MarkupSpan[]): MarkupSpan[] {
  const merged: MarkupSpan[] = [];
  for (const span of sorted) {
    const last = merged.at(-1);
    if (last && last.url === span.url && span.start <= last.end) last.end = Math.max(last.end, span.end);
    else merged.push(span);
  }
  return merged;
}

/** Assigns every stretch of text to the last link that covers it. */
function cutOverlaps(links: MarkupSpan[]): MarkupSpan[] {
  const cuts = [...new Set(links.flatMap(({ start, end }) => [start, end]))].sort((a, b) => a - b);
  const cutIndexes = new Map(cuts.map((cut, index) => [cut, index]));
  /** Maps each stretch to the next one without an owner, with path compression. */
  const nextFree = cuts.map((_, index) => index);
  const findFree = (index: number) => {
    let free = index;
    while (nextFree[free] !== free) free = nextFree[free]!;
    for (let current = index; current !== free; ) {
      const next = nextFree[current]!;
      nextFree[current] = free;
      current = next;
    }
    return free;
  };
  const pieces: MarkupSpan[] = [];
  for (const link of [...links].reverse()) {
    const end = cutIndexes.get(link.end)!;
    for (let index = findFree(cutIndexes.get(link.start)!); index < end; index = findFree(index)) {
      pieces.push({ ...link, start: cuts[index]!, end: cuts[index + 1]! });
      nextFree[index] = index + 1;
    }
  }
  return pieces;
}

// Serializing

export function serializeMarkup(doc: MarkupDoc): string {
  const { text } = doc;
  const spans = normalizeSpans(doc.spans, text.length);
  const { output, tags } = writeTags(text, spans);
  if (!output.includes('[') || parsesTo(output, text, spans)) return output;
  const escaped = escapeText(output, tags);
  return parsesTo(escaped, text, spans) ? escaped : escapeText(output, tags, { escapeUnfinishedLinks: true });
}

/** For text typed where no formatting is available. */
export const plainMarkup = (text: string): string => serializeMarkup({ text, spans: [] });

function parsesTo(markup: string, text: string, spans: MarkupSpan[]): boolean {
  const parsed = parseMarkup(markup);
  return (
    parsed.text === text &&
    parsed.spans.length === spans.length &&
    parsed.spans.every((span, index) => {
      const expected = spans[index]!;
      return (
        span.type === expected.type &&
        span.start === expected.start &&
        span.end === expected.end &&
        span.url === expected.url
      );
    })
  );
}

/** Returns the text with its tags, and the positions of the tags. */
function writeTags(text: string, spans: MarkupSpan[]): { output: string; tags: TextRange[] } {
  const parts: string[] = [];
  const tags: TextRange[] = [];
  let length = 0;
  const write = (part: string) => {
    parts.push(part);
    length += part.length;
  };
  const writeTag = (tag: string) => {
    tags.push({ start: length, end: length + tag.length });
    write(tag);
  };

  const cuts = [...new Set([0, text.length, ...spans.flatMap(({ start, end }) => [start, end])])];
  cuts.sort((a, b) => a - b);
  let openSpans: MarkupSpan[] = [];
  let nextSpan = 0;
  cuts.forEach((position, index) => {
    // Tags must be nested: those opened after the first one that ends here are closed with it and reopened.
    const firstEndedIndex = openSpans.findIndex((span) => span.end <= position);
    const spansToClose = firstEndedIndex < 0 ? [] : openSpans.slice(firstEndedIndex);
    openSpans = openSpans.slice(0, openSpans.length - spansToClose.length);
    for (const span of [...spansToClose].reverse()) writeTag(`[/${TAG_NAMES[span.type]}]`);

    const spansToOpen = spansToClose.filter((span) => span.end > position);
    for (; spans[nextSpan]?.start === position; nextSpan += 1) spansToOpen.push(spans[nextSpan]!);
    spansToOpen.sort((a, b) => b.end - a.end || TYPE_ORDER.indexOf(a.type) - TYPE_ORDER.indexOf(b.type));
    for (const span of spansToOpen) writeTag(openingTag(span));
    openSpans.push(...spansToOpen);

    write(text.slice(position, cuts[index + 1] ?? position));
  });
  return { output: parts.join(''), tags };
}

function openingTag({ type, url = '' }: MarkupSpan): string {
  if (type !== 'link') return `[${TAG_NAMES[type]}]`;
  return `[url=${url.replace(/\s/g, '').replaceAll('[', '%5B').replaceAll(']', '%5D')}]`;
}

/**
 * Makes parsers treat every "[" of the text as text. `tags` are the positions of the actual tags.
 * `escapeUnfinishedLinks` includes link tags in the text that are invalid, but that the "]" of a later escape
 * would complete.
 */
function escapeText(output: string, tags: TextRange[], { escapeUnfinishedLinks = false } = {}): string {
  const findTag = createTagFinder(output);
  const findClosingBracket = createFinder(output, /\]/g);
  const isUnfinishedLink = (bracket: number, textEnd: number) =>
    output.startsWith('[url=', bracket) && findClosingBracket(bracket).start >= textEnd;
  const parts: string[] = [];
  const special = /\\+|\[/g;
  let copiedLength = 0;
  /** Copies up to a position and continues reading there. */
  const copyTo = (position: number) => {
    parts.push(output.slice(copiedLength, position));
    copiedLength = position;
    special.lastIndex = position;
  };
  /** The first actual tag that ends after the current position. */
  let nextTag = 0;

  for (let match = special.exec(output); match; match = special.exec(output)) {
    while (tags[nextTag] && tags[nextTag]!.end <= match.index) nextTag += 1;
    const actualTag = tags[nextTag] ?? { start: output.length, end: output.length };
    if (actualTag.start <= match.index) {
      copyTo(actualTag.end);
      continue;
    }
    const isBackslashRun = match[0] !== '[';
    const bracket = isBackslashRun ? special.lastIndex : match.index;
    const tag = findTag(bracket);
    const isTagInText = tag !== null && tag.end <= actualTag.start;
    if (isBackslashRun) {
      const precedesActualTag = tag !== null && bracket === actualTag.start;
      if (!isTagInText && !precedesActualTag) continue;
      // Before a tag, parsers read two backslashes as one.
      copyTo(bracket);
      parts.push(match[0]);
      continue;
    }
    if (isTagInText) {
      copyTo(bracket);
      parts.push('\\');
      copyTo(tag.end);
    } else if (tag || (escapeUnfinishedLinks && isUnfinishedLink(bracket, actualTag.start))) {
      copyTo(bracket + 1);
      parts.push(EMPTY_PAIR);
    }
  }
  copyTo(output.length);
  return parts.join('');
}
