/**
 * Splits text that would block the page into pieces, one rendered per frame. Pieces are measured by work:
 * thousands of quotes or hashtags take as long as plain text a hundred times their length.
 */
import { graphemeStart, TEXT_CHUNK_LENGTH } from '@/model/graphemes';
import type { MarkupDoc } from '@/model/markup';
import { createSlicer } from '@/model/markup-render';
import { checklistBoxes } from '@/model/rich-text-lists';
import { splitTextTokens } from './text-tokens';

/** Anything with its own view takes at least as long to render as this many letters. */
export const VIEW_COST = 100;

/**
 * After this many frames, a text continues without links, boxes and styles. No one writes thousands of them
 * by hand, and rendering a view for each would block the page for minutes.
 */
export const MAX_STYLED_FRAMES = 10;

export interface LongTextPiece {
  doc: MarkupDoc;
  cost: number;
}

/** Returns where anything with its own view starts: styled runs, checkboxes, and everything tappable. */
function getViewOffsets({ text, spans }: MarkupDoc): number[] {
  const offsets = [...spans.map(({ start }) => start), ...checklistBoxes(text)];
  let offset = 0;
  for (const token of splitTextTokens(text)) {
    if (token.kind !== 'text') offsets.push(offset);
    offset += token.text.length;
  }
  return offsets.sort((a, b) => a - b);
}

/** Returns where a piece ends, at `end` at the latest. Lines, words and links stay whole if possible. */
function findPieceEnd({ text, spans }: MarkupDoc, position: number, end: number): number {
  if (end >= text.length) return text.length;
  // Cuts only in the second half, so that no piece is much shorter than the others.
  const middle = Math.ceil((position + end) / 2);
  const maxLength = end - middle;
  const secondHalf = text.slice(middle, end + 2);
  const lastIndexOf = (mark: string) => Math.max(0, secondHalf.lastIndexOf(mark, maxLength)); // 0 if missing
  const length = lastIndexOf('\n') || lastIndexOf(' ') || graphemeStart(secondHalf, maxLength) || maxLength;
  const cut = middle + length;
  const crossedSpan = spans.find(
    (span) => (span.type === 'link' || span.type === 'mono') && span.start < cut && span.end > cut,
  );
  return crossedSpan && crossedSpan.start > middle ? crossedSpan.start : cut;
}

/** Splits a text into pieces. The space or line break between two of them belongs to neither. */
export function splitLongText(doc: MarkupDoc, viewOffsets = getViewOffsets(doc)): LongTextPiece[] {
  const { text } = doc;
  const cost = text.length + viewOffsets.length * VIEW_COST;
  if (cost <= TEXT_CHUNK_LENGTH) return [{ doc, cost }];
  const slice = createSlicer(doc);
  const pieces: LongTextPiece[] = [];
  let viewIndex = 0;
  for (let position = 0; position < text.length; ) {
    // Each view in the piece leaves less space for letters.
    let maxEnd = position + TEXT_CHUNK_LENGTH;
    for (let view = viewIndex; view < viewOffsets.length && viewOffsets[view]! < maxEnd; view += 1)
      maxEnd -= VIEW_COST;
    const end = Math.max(position + 1, findPieceEnd(doc, position, maxEnd));
    const firstViewIndex = viewIndex;
    while (viewIndex < viewOffsets.length && viewOffsets[viewIndex]! < end) viewIndex += 1;
    pieces.push({
      doc: slice(position, end),
      cost: end - position + (viewIndex - firstViewIndex) * VIEW_COST,
    });
    position = text[end] === '\n' || text[end] === ' ' ? end + 1 : end;
  }
  return pieces;
}
